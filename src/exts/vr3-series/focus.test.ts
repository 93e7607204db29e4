import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { messageServices, passChecks } from '@lathmere/framework'
import { measureSpot } from '../../../host/kit/cameras/light-spot'
import { FocusSearches } from '../../../host/services/kit/focus'
import { startVr3Device } from '../../../machines/vr/vr3-device'
import { createTestPage, type TestPage } from '../test-page'
import { model } from '../VR3'
import { findHome, focusOn, measureThickness } from './focus'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

async function connect(timeFactor = Infinity) {
  const { root } = testPage.context.folders
  const device = await startVr3Device({ model: 'VR3', address: `${testPage.block}.2`, timeFactor })
  testPage.atEnd(() => device.close())
  const processes = { run: (_: string, about: any) => measureSpot(about) }
  const searches = new FocusSearches({ processes, machineAddress: testPage.context.machineAddress } as any)
  const kit = {
    ...testPage.kit,
    qx402CoincideMeasure: ({ urlIp, action }: any) => (action ? searches.end(urlIp) : searches.run(urlIp)),
    async qx402Measure({ measurePath, irJsonPata }: any) {
      const spots = readFileSync(join(root, irJsonPata), 'utf8')
      const measured = await measureSpot({ photo: readFileSync(join(root, measurePath)), spots })
      return measured ? JSON.stringify({ measure_z: measured.z }) : 'NON'
    },
  }
  const files = {
    ...testPage.files,
    write: async (name: string, data: any) =>
      testPage.files.write(name, data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data),
  }
  const told: unknown[] = []
  const { machine } = testPage.create(model, {
    kit,
    files,
    showToast: (key: string) => told.push(key),
    show({ key }: { key: string }) {
      told.push(key)
      return () => undefined
    },
  })
  await testPage.attach(machine, await testPage.lineTo(device.machine.address))
  return { machine, told, device: device.machine }
}

test('the machine measures the material and focuses on it, and on a thickness that is typed', async () => {
  const { machine, told, device } = await connect()
  const { editor } = machine.app
  const thicknesses: unknown[] = []
  Object.assign(editor, { machine })
  const route = { name: 'process', query: { taskId: 'of another page' } as { taskId?: string } }
  Object.assign(machine.app, { router: { currentRoute: { value: route } } })
  editor.changePage = (_name: string, value: number) => thicknesses.push(value)
  device.thickness = 12
  // Its camera sees all of it nearer than it is, and the machine knows by how much.
  device.shiftCamera(0.7)
  await expect.poll(() => machine.info.globalOffsetZ).toBe(0.7)
  device.fallAsleep()
  await expect.poll(() => machine.info.status).toBe('SLEEP')
  expect(await measureThickness(machine)).toBe(12)
  expect(device.height.place).toEqual(expect.closeTo(20, 1))
  expect(device.lights).toEqual({ fill: 200, exposure: 0, hasInfrared: true })
  expect(await focusOn(machine, 5)).toBe(true)
  expect(device.height.place).toBe(13)
  expect(machine.info.z).toBe(13)
  expect(machine.info.status).toBe('IDLE')
  await findHome(machine)
  expect(machine.info).toMatchObject({ z: 8, isHoming: false, isMeasuring: false })
  // The page says what lies there, wherever the head is, until its user focuses with the keys of the machine.
  expect(thicknesses).toEqual([])
  const readHeight = vi.spyOn(machine.driver!, 'height')
  await device.pressFocusKey('3')
  // The machine has reported the height before the page asks for it.
  await expect.poll(() => readHeight).toHaveResolved()
  expect(machine.info.z).toBe(9)
  Object.assign(route, { name: 'editor', query: {} })
  await device.pressFocusKey('3')
  await expect.poll(() => thicknesses).toEqual([2])
  expect(told).toEqual([
    'device.common.Automatic_measurement',
    'device.measure_guide.auto_measurement_success',
    'device.qx402.focus_success',
    'device.qx402.reset_success',
  ])
})

test('a focus that fails or is stopped leaves a machine that can work', async () => {
  const { machine, told, device } = await connect(1)
  const focusing = focusOn(machine, 100)
  await expect.poll(() => machine.info.status).toBe('AUTOFOCUS')
  device.pressStart()
  expect(await focusing).toBe(false)
  expect(told).toEqual([])

  device.timeFactor = Infinity
  machine.update({ globalOffsetZ: 50 })
  expect(await measureThickness(machine)).toBe(undefined)
  expect(told.slice(1)).toEqual(['device.qx402.focusing_fail'])
  expect(device.status.mode).toBe('P_IDLE')
  expect(machine.info.status).toBe('IDLE')
  expect(machine.info.isMeasuring).toBe(false)
})

/** The surface lies so high that the head looks for it for a while. */
async function search() {
  const connected = await connect(1)
  connected.device.thickness = 60
  const measuring = measureThickness(connected.machine)
  await expect.poll(() => connected.device.height.isMoving, { timeout: 10_000 }).toBe(true)
  return { ...connected, measuring }
}

test('while the head looks for the surface nothing else begins, until the user ends that', async () => {
  const { machine, told, device, measuring } = await search()
  await expect(passChecks(machine, model.checks.send)).rejects.toThrow('refused by focusing')
  expect(await measureThickness(machine)).toBe(undefined)
  expect(machine.info.isMeasuring).toBe(true)
  await machine.driver!.stop()
  expect(await measuring).toBe(undefined)
  expect(device.height.isMoving).toBe(false)
  expect(device.status.mode).toBe('P_IDLE')
  expect(told).not.toContain('device.qx402.focusing_fail')
})

test('a search for the surface makes way for homing, here and at the machine', async () => {
  const { machine, told, device, measuring } = await search()
  const homing = findHome(machine)
  expect(await measuring).toBe(undefined)
  await homing
  expect(told).toContain('device.qx402.reset_success')
  expect(device.height.place).toBe(8)

  const again = measureThickness(machine)
  await expect.poll(() => device.height.isMoving, { timeout: 10_000 }).toBe(true)
  const isHome = device.home()
  expect(await again).toBe(undefined)
  expect(await isHome).toBe(true)
})
