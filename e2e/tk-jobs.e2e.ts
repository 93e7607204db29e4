import { afterAll, beforeAll, expect, test } from 'vitest'
import { cabledMachines, cutConnection, pressAt, startApp, type App } from './harness'
import { inkOf, missingIn } from './ink'

const MODELS = ['TK1', 'TK2', 'TK3']

let app: App
beforeAll(async () => {
  app = await startApp({ machines: MODELS, speed: 20 })
  const { page } = app
  await page.evaluate(() => Object.assign(localStorage, { PRIVACY_NEW_KEY: 'true', learningStatus: 'true' }))
  await page.reload()
  await page.waitForFunction("globalThis.DE?.deviceManager && document.querySelector('#app')?.childElementCount")
  await connect(0, false)
  await page.evaluate('void DE.deviceManager.machine.host.router.push("/editor")')
  await page.waitForFunction('DE.projectStore.haveOpenProject() && dCanvasManager.currentCanvas')
})
afterAll(() => app?.close())

const press = (machine: number, action: object) => pressAt(app.machines[machine], action)
const burntBy = async (machine: number) => {
  const picture = await fetch(new URL('picture.png', app.machines[machine].panel))
  return inkOf(Buffer.from(await picture.arrayBuffer()))
}
const status = (wanted: string) =>
  app.page.waitForFunction((state) => (globalThis as any).DE.deviceManager.deviceInfo.status === state, wanted, {
    timeout: 20_000,
  })
/** With the current machine at hand. */
const job = (run: string) =>
  app.page.evaluate(`(async () => {
    const { jobs, deviceManager: { machine } } = DE, { signal } = new AbortController(), transfer = { signal, onProgress() {} }
    ${run}
  })()`)

async function connect(machine: number, isCabled: boolean) {
  await app.page.evaluate('DE.deviceManager.closeConnect(DE.deviceManager.currentInstanceId)')
  const cabled = isCabled ? (await cabledMachines(app))[machine] : undefined
  await app.page.evaluate(
    async ({ address, cabled }) => {
      const { deviceManager, deviceService } = (globalThis as any).DE
      const device = cabled ?? (await deviceService.getInfoByIp(address))
      const record = { ...device, connectIdentity: device.connectIdentity ?? device.port, from: 'connect' }
      await deviceManager.choose(await deviceManager.connect(record), { resetsPages: false })
    },
    { address: app.machines[machine].address, cabled },
  )
}

const make = () =>
  job(`const prepared = await jobs.prepareJob(machine, await machine.host.page('burn'), 'burn', signal)
    globalThis.made = await jobs.makePrograms(machine, prepared, jobs.frameSettings(machine), signal)`)
const send = () =>
  job(`globalThis.made = await jobs.sendRun(machine, made, 0, transfer)
    jobs.followJob(machine, made)`)

/** Looks different from every side. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 50 40" width="50mm" height="40mm" fill="none" stroke="black">
  <path d="M2 2h40v10h-30v20h-10z"/><circle cx="35" cy="26" r="10"/><path d="M14 16h6v6h-6z" fill="black"/></svg>`

/** Else the job would ask for it. */
const setPower = () =>
  job(`const { data, canvasId } = DE.deviceManager.dataSource
    for (const { data: its, processingType } of Object.values(data[canvasId].displays))
      Object.assign(its[processingType].parameter.customize, { power: 50, speed: 60 })`)

/** Answers the design as it is drawn. */
async function draw() {
  await app.page.evaluate(async (svg) => {
    const { DE, dCanvasManager } = globalThis as any
    await DE.projectStore.createNewTempLmr()
    await dCanvasManager.insertElement({ type: 'file', file: new File([svg], 'drawing.svg') })
  }, DRAWING)
  await app.page.waitForFunction('DE.deviceManager.dataSource.currentDeviceData.displays.size === 3')
  await setPower()
  const picture: string = await app.page.evaluate(
    'dCanvasManager.currentCanvas.getAllDisplaysShot({ scaleNum: 10 }).toDataURL()',
  )
  return inkOf(Buffer.from(picture.split(',')[1], 'base64'))
}

test.each(MODELS.flatMap((model, machine) => ['Wi-Fi', 'a cable'].map((road) => ({ model, machine, road }))))(
  'a $model on $road frames, burns, pauses, ends and repeats a job as it was drawn',
  async ({ machine, road }) => {
    await connect(machine, road === 'a cable')
    const design = await draw()
    await press(machine, { action: 'clear' })
    await press(machine, { action: 'speed', factor: 1 })

    await job("await jobs.frame(machine, await machine.host.page('frame'), jobs.frameSettings(machine), signal)")
    await expect.poll(async () => (await press(machine, { action: 'clear' })).activity).toBe('framing')
    await job('await machine.driver.stop()')
    await expect.poll(async () => (await press(machine, { action: 'clear' })).state).toBe('idle')

    await make()
    await send()
    await press(machine, { action: 'start' })
    await status('START_PROCESS')
    await job('await jobs.pauseJob(machine)')
    await status('PAUSE_PROCESS')
    await press(machine, { action: 'start' })
    await status('START_PROCESS')
    await job('await jobs.cancelJob(machine)')
    await status('CANCEL_PROCESS')
    expect((await press(machine, { action: 'clear' })).state).toBe('idle')

    for (const _time of ['anew', 'as it was']) {
      await send()
      await status('BEFORE_START')
      await press(machine, { action: 'start' })
      await press(machine, { action: 'speed', factor: 1e6 })
      await status('FINISH_PROCESS')
      const burnt = await burntBy(machine)
      expect(design.size).toBeGreaterThan(150)
      expect(missingIn(burnt, design)).toEqual([])
      expect(missingIn(design, burnt)).toEqual([])
      await press(machine, { action: 'clear' })
    }
    expect((await press(machine, { action: 'clear' })).complaints).toEqual([])
    expect(app.errors).toEqual([])
  },
)

test.each([
  ['Wi-Fi', 'START_PROCESS', 'FINISH_PROCESS'],
  ['a cable', 'IDLE', 'IDLE'],
])('a job whose machine is lost on %s: %s when it is back, then %s', async (road, stateWhenBack, end) => {
  const machine = 1
  await connect(machine, road === 'a cable')
  await draw()
  await press(machine, { action: 'speed', factor: 1 })
  await make()
  await send()
  await press(machine, { action: 'start' })
  await status('START_PROCESS')
  await cutConnection(app, app.machines[machine])
  await status(stateWhenBack)
  await press(machine, { action: 'speed', factor: 1e6 })
  await status(end)
  expect(app.errors).toEqual([])
})

/** Millimetres from the start of the bed to the end of the last square, 25.6 mm high, in which something is burnt. */
async function lengthBurntBy(machine: number) {
  const reply = await fetch(new URL('tiles', app.machines[machine].panel))
  const tiles = new DataView(await reply.arrayBuffer(), 8)
  const size = 8 + 128 * 128 * 4
  const rows = Array.from({ length: tiles.byteLength / size }, (_, i) => tiles.getInt32(i * size + 4, true))
  return (Math.max(...rows) + 1) * 25.6
}

test('a design that is longer than the bed runs around a cylinder', async () => {
  const machine = 1
  await connect(machine, false)
  await press(machine, { action: 'clear' })
  await job(`await DE.projectStore.createNewTempLmr()
    await machine.host.editor.changePage('mode', 'LASER_CYLINDER')
    const upright = { scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
    dCanvasManager.currentCanvas.importDisplayJSON([
      { id: 'long', type: 'RECT', x: 10, y: 10, width: 40, height: 700, ...upright },
      { id: 'beyond', type: 'RECT', x: 10, y: 800, width: 40, height: 50, ...upright }])`)
  await app.page.waitForFunction('DE.deviceManager.dataSource.currentDeviceData.displays.size === 2')
  await setPower()
  await make()
  await send()
  await status('BEFORE_START')
  await press(machine, { action: 'speed', factor: 1e6 })
  await press(machine, { action: 'start' })
  await status('FINISH_PROCESS')
  expect(await lengthBurntBy(machine)).toBeCloseTo(33 * 25.6)
  expect((await press(machine, { action: 'clear' })).complaints).toEqual([])
  expect(app.errors).toEqual([])
})
