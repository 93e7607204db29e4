import { afterEach, beforeEach, expect, test } from 'vitest'
import { messageServices, passChecks } from '@lathmere/framework'
import { startVr3Device } from '../../../machines/vr/vr3-device'
import { model } from '../QX403'
import { framingPath } from '../QX403/framing-path'
import { createTestPage, type TestPage } from '../test-page'
import { measureThickness } from './focus'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  testPage = await createTestPage()
})
afterEach(() => testPage.close())

const never = () => new Promise<string>(() => undefined)

test('an enclosed machine asks for its lid until both sensors see it closed, and says so when it stops a focus', async () => {
  const device = await startVr3Device({ model: 'QX403', address: `${testPage.block}.2`, timeFactor: 1 })
  testPage.atEnd(() => device.close())
  const lid = device.machine
  lid.moveLid(false)
  lid.settings.gapCheck = true
  const kit = { ...testPage.kit, qx402CoincideMeasure: never }
  const { machine, told } = testPage.create(model, { kit, show: () => () => undefined })
  await testPage.attach(machine, await testPage.lineTo(lid.address))
  const resume = () => passChecks(machine, model.checks.resume)
  // Closed since before the connection.
  await expect(resume()).rejects.toThrow('refused by isPausing')

  lid.moveLid(true)
  await expect.poll(() => machine.info.openSensors).toEqual(['MCU', 'H3'])
  await expect(resume()).rejects.toThrow('refused by enclosure')
  expect(await measureThickness(machine)).toBe(undefined)
  lid.moveLid(false, ['MCU'])
  await expect.poll(() => machine.info.openSensors).toEqual(['H3'])
  expect(machine.info.isCoverOpen).toBe(true)
  expect(machine.info.lidDialog).toBe('close')
  lid.moveLid(false, ['H3'])
  await expect.poll(() => machine.info.lidDialog).toBe(undefined)

  const measuring = measureThickness(machine)
  await expect.poll(() => lid.status.mode).toBe('P_AUTOFOCUS')
  expect(lid.settings.halfAutoFocus).toBe(false)
  lid.sendHead(100, 300, false)
  lid.moveLid(true, ['H3'])
  expect(await measuring).toBe(undefined)
  expect(machine.info.lidDialog).toBe('opened')
  expect(machine.info.isMeasuring).toBe(false)
  expect(told).not.toContainEqual(expect.stringContaining('focusing_fail'))
})

const corners = (left: number, top: number, right: number, bottom: number) =>
  [`${left},${top}`, `${right},${top}`, `${right},${bottom}`, `${left},${bottom}`] as const

test.each([
  ['a large piece', { left: 20, top: 30, width: 30, height: 40 }, 1440000, [...corners(20, 30, 50, 70), '20,30']],
  [
    'a narrow one at the edge',
    { left: 2, top: 100, width: 10, height: 50 },
    960000,
    ['2,100', '12,100', '12,125', '22,125', '12,125', '12,150', '2,150', '2,125', '0,125', '2,125', '2,100'],
  ],
])('the frame of %s can be seen', (_, box, feed, places) => {
  const text = framingPath(box, { width: 220, height: 220 }, { head: 'HEAD\n', tail: 'TAIL\n' })
  const moves = [...text.matchAll(/^G[01]X([\d.]+)Y([\d.]+)(.*)$/gm)]
  expect(moves.map(([, x, y]) => `${Number(x)},${Number(y)}`)).toEqual(places)
  expect(moves.map(([, , , manner]) => manner).filter(Boolean)).toEqual([`S64F${feed}`])
  expect(text.startsWith('HEAD\nG21\nG90\n# blockConfig={"powerFactor": 0.064, "isVector": true}\n\nG0X')).toBe(true)
})
