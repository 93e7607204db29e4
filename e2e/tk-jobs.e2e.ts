import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes, setPageParameter } from './editor'
import { cabledMachines, cutConnection, pressAt, startApp, type App } from './harness'
import { inkOf, missingIn } from './ink'

const MODELS = ['TK1', 'TK2', 'TK3']

let app: App
beforeAll(async () => {
  app = await startApp({ machines: MODELS, speed: 20 })
  const { page } = app
  await page.evaluate(() => Object.assign(localStorage, { PRIVACY_NEW_KEY: 'true', learningStatus: 'true' }))
  await page.reload()
  await page.waitForFunction(() => globalThis.DE?.deviceManager && document.querySelector('#app')?.childElementCount)
  await connect(0, false)
  await page.evaluate(() => void DE.deviceManager.machine!.app.router.push('/editor'))
  await page.waitForFunction(() => DE.projectStore.flags.haveOpenProject && dCanvasManager.pages.canvas!)
})
afterAll(() => app?.close())

const press = (machine: number, action: object) => pressAt(app.machines[machine], action)
const burntBy = async (machine: number) => {
  const picture = await fetch(new URL('picture.png', app.machines[machine].panel))
  return inkOf(Buffer.from(await picture.arrayBuffer()))
}
const status = (wanted: string) =>
  app.page.waitForFunction((state) => DE.deviceManager.deviceInfo.status === state, wanted, {
    timeout: 20_000,
  })

async function connect(machine: number, isCabled: boolean) {
  await app.page.evaluate(() => DE.deviceManager.closeConnect(DE.deviceManager.currentInstanceId))
  const cabled = isCabled ? (await cabledMachines(app))[machine] : undefined
  await app.page.evaluate(
    async ({ address, cabled }) => {
      const { deviceManager, deviceService } = DE
      const device = cabled ?? (await deviceService.getInfoByIp(address))
      const record = { ...device, connectIdentity: device!.connectIdentity ?? device!.port, from: 'connect' }
      await deviceManager.choose(await deviceManager.connect(record), { resetsPages: false })
    },
    { address: app.machines[machine].address, cabled },
  )
}

/** A job stays in the page; what is answered here stands for it. */
const make = () =>
  app.page.evaluateHandle(async () => {
    const machine = DE.deviceManager.machine!
    const { signal } = new AbortController()
    const job = await DE.jobs.prepareJob(machine, await machine.app.page('burn'), 'burn', signal)
    return DE.jobs.makePrograms(machine, job, DE.jobs.frameSettings(machine), signal)
  })
const send = (job: Awaited<ReturnType<typeof make>>) =>
  app.page.evaluateHandle(async (made) => {
    const machine = DE.deviceManager.machine!
    const { signal } = new AbortController()
    const sent = await DE.jobs.sendRun(machine, made, 0, { signal, onProgress() {} })
    DE.jobs.followJob(machine, sent)
    return sent
  }, job)

/** Looks different from every side. */
const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 50 40" width="50mm" height="40mm" fill="none" stroke="black">
  <path d="M2 2h40v10h-30v20h-10z"/><circle cx="35" cy="26" r="10"/><path d="M14 16h6v6h-6z" fill="black"/></svg>`

/** Else the job would ask for it. */
const setPower = () =>
  app.page.evaluate(() => {
    const { saved, pageId } = DE.processingValues
    for (const { data, processingType } of saved.get(pageId)!.displays.values())
      Object.assign(data[processingType].parameter.customize!, { power: 50, speed: 60 })
  })

/** Answers the design as it is drawn. */
async function draw() {
  await app.page.evaluate(async (svg) => {
    await DE.projectStore.create()
    await dCanvasManager.insert.file(new File([svg], 'drawing.svg'))
  }, DRAWING)
  await app.page.waitForFunction(() => DE.processingValues.copyPage().displays.size === 3)
  await setPower()
  const picture = await app.page.evaluate(() => {
    const displayIds = dCanvasManager.shownPages.elementIds()
    return dCanvasManager.drawElements(displayIds, 10)!.toDataURL()
  })
  return inkOf(Buffer.from(picture.split(',')[1], 'base64'))
}

test.each(MODELS.flatMap((model, machine) => ['Wi-Fi', 'a cable'].map((road) => ({ model, machine, road }))))(
  'a $model on $road frames, burns, pauses, ends and repeats a job as it was drawn',
  async ({ machine, road }) => {
    await connect(machine, road === 'a cable')
    const design = await draw()
    await press(machine, { action: 'clear' })
    await press(machine, { action: 'speed', factor: 1 })

    await app.page.evaluate(async () => {
      const machine = DE.deviceManager.machine!
      const { signal } = new AbortController()
      await DE.jobs.traceFrame(machine, await machine.app.page('frame'), DE.jobs.frameSettings(machine), signal)
    })
    await expect.poll(async () => (await press(machine, { action: 'clear' })).activity).toBe('framing')
    await app.page.evaluate(() => DE.deviceManager.machine!.driver!.stop())
    await expect.poll(async () => (await press(machine, { action: 'clear' })).state).toBe('idle')

    let job = await send(await make())
    await press(machine, { action: 'start' })
    await status('START_PROCESS')
    await app.page.evaluate(() => DE.jobs.pauseJob(DE.deviceManager.machine!))
    await status('PAUSE_PROCESS')
    await press(machine, { action: 'start' })
    await status('START_PROCESS')
    await app.page.evaluate(() => DE.jobs.cancelJob(DE.deviceManager.machine!))
    await status('CANCEL_PROCESS')
    expect((await press(machine, { action: 'clear' })).state).toBe('idle')

    for (const _time of ['anew', 'as it was']) {
      job = await send(job)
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
  await send(await make())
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
  await app.page.evaluate(() => DE.projectStore.create())
  await setPageParameter(app.page, 'mode', 'LASER_CYLINDER')
  await drawShapes(
    app.page,
    { id: 'long', x: 10, y: 10, width: 40, height: 700 },
    { id: 'beyond', x: 10, y: 800, width: 40, height: 50 },
  )
  await app.page.waitForFunction(() => DE.processingValues.copyPage().displays.size === 2)
  await setPower()
  await send(await make())
  await status('BEFORE_START')
  await press(machine, { action: 'speed', factor: 1e6 })
  await press(machine, { action: 'start' })
  await status('FINISH_PROCESS')
  expect(await lengthBurntBy(machine)).toBeCloseTo(33 * 25.6)
  expect((await press(machine, { action: 'clear' })).complaints).toEqual([])
  expect(app.errors).toEqual([])
})
