/*
 * Walks through the calibration of the phone's camera against a simulated ZZ1, once on a phone and
 * once on a pad. `startWithProbe` adds a lid, a card and a material to the machine, and the test
 * switches them from the machine's panel while it taps through the page. The helpers build on one
 * another: `open`, `clearBed` and `begin` each start on the screen where the one before ends, and
 * `giveUp` leaves from there. The single test runs its scenes in order on one app, so each scene
 * has to leave the machine idle for the next.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { readText } from '../../machines/http'
import { pressAt, stateOf } from '../harness'
import { createShots } from '../shots'
import { startWithZz1 } from './app'
import { startZz1 } from './machine'

/** With a lid, a probe, and a card that may be full. */
function startWithProbe(address: string) {
  // Shared by the panel's switches and the machine's routes: a switch writes here and the next
  // request reads it. `/lid` answers with the whole object, `/room` with the opposite of `isFull`,
  // so a full card answers false.
  const sensors = { isOpen: false, isFull: false }
  let material = ''
  const flag = (label: string, name: keyof typeof sensors) => ({
    label,
    get: () => sensors[name],
    set: (on: boolean) => {
      sensors[name] = on
    },
  })
  const sheet = {
    label: 'Material',
    get: () => material,
    set: (id: string) => {
      material = id
    },
  }
  return startZz1(address, (machine) => ({
    links: {},
    panel: { controls: { lid: flag('Lid open', 'isOpen'), full: flag('Card full', 'isFull'), material: sheet } },
    routes: {
      'GET /lid': () => sensors,
      'GET /height': () => ({ height: 18 }),
      'GET /room': () => !sensors.isFull,
      // Takes the place that the model's `moveTo` posts as JSON and moves the simulated head
      // there; nothing is returned, so the reply carries no position.
      async 'POST /head'({ request }) {
        const { x, y } = JSON.parse(await readText(request))
        machine.moveHead(x, y)
      },
    },
  }))
}

describe.each(['phone', 'pad'] as const)('on a %s', (screen) => {
  let app: Awaited<ReturnType<typeof startWithZz1>>
  beforeAll(async () => {
    app = await startWithZz1(startWithProbe, { model: 'calibration-model.ts', screen })
    // Written before the first tap, so that the flag is already there when the later screens look
    // for it.
    await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
    await tap('Agree and continue')
    await tap('Connect machine')
    await app.page.getByRole('dialog').getByRole('button', { name: 'ZZ1' }).tap()
    await tap('Done')
  })
  // `app` is still undefined if the start failed, hence the optional call.
  afterAll(() => app?.close())

  // Takes the last match, since a popup's button can share its name with one on the page beneath
  // and come later in the document.
  const tap = (name: string) => app.page.getByRole('button', { name, exact: true }).last().tap()
  const tick = (name: string) => app.page.getByText(name, { exact: true }).tap()
  const leave = () => tap(screen === 'phone' ? 'Back' : 'Close')
  const told = (text: string) => app.page.getByText(text).first().waitFor()
  const press = (action: object) => pressAt(app.atMachine, action)
  // Polls, because the machine reaches a state some time after the tap that causes it.
  const machineIs = (state: string) => expect.poll(async () => (await stateOf(app.atMachine)).state).toBe(state)
  const shot = createShots(`calibration-${screen}`, () => app.page)

  const show = async (page: string) => {
    // `void` drops the router's promise, so `evaluate` returns at once and the wait for the
    // address below decides when the page is there.
    await app.page.evaluate((path) => void DE.deviceManager.machine!.app.router.push(path), page)
    await app.page.waitForURL(`**${page}*`)
  }
  const open = async () => {
    await show('/secondary-calibration')
    await told('The laser head moves out of the way first')
  }
  const clearBed = async () => {
    await tap('Start')
    await tap('Next')
    await told('Place a sheet')
  }
  // Ends with the tap that sends and expects no outcome, so it serves both the full card, where
  // sending fails, and `begin`, where it succeeds.
  const send = async () => {
    await tick('The material is in place')
    await tap('Next')
    await tap('All heads fit')
  }
  // Needs the screen that asks for the sheet. It waits for 'ready' before going on, as the start
  // button of the machine has no job to start until then.
  const begin = async () => {
    await send()
    await machineIs('ready')
    await tap('OK')
    await tap('Next')
    await press({ action: 'start' })
    await told('Wait until the machine has finished')
  }
  const giveUp = async () => {
    await leave()
    await tap('Stop')
    await app.page.waitForURL(/#\/main/)
  }

  test('marks are burnt, filmed and kept; whoever gives up leaves an idle machine', async () => {
    const { page } = app
    await open()
    await shot('clear')
    // The lid is opened on the machine only; the page learns of it when 'Start' makes the model
    // ask `/lid`.
    await press({ action: 'lid', on: true })
    await tap('Start')
    await told('Close the lid')
    await press({ action: 'lid', on: false })
    await leave()
    await shot('leave')
    await tap('Keep calibrating')
    await giveUp()

    await open()
    await clearBed()
    await shot('burn')
    await press({ action: 'full', on: true })
    await send()
    await told("The job wasn't sent")
    // With room on the card again, 'Next' suffices to retry: the tick for the material is still
    // set from the failed attempt.
    await press({ action: 'full', on: false })
    await tap('Next')
    await tap('All heads fit')
    await machineIs('ready')
    await shot('button')
    await tap('OK')
    // Gives up while the job is stored but not started; the machine has to end idle all the same.
    await giveUp()
    await machineIs('idle')

    await open()
    await clearBed()
    await begin()
    await shot('finish')
    await press({ action: 'cancel' })
    await told('Job canceled')
    // After the cancel on the machine the page is back at the sheet, so `begin` can run again
    // without `clearBed`.
    await begin()
    await giveUp()
    await machineIs('idle')

    await open()
    await clearBed()
    await begin()
    // The marks are filmed while they burn, however long the steps until then take here.
    app.device.machine.timeFactor = 0.01
    await tick('The pattern is finished')
    await tap('Next')
    await shot('film')
    await tick("I've watched the guide")
    await tap('Start')
    await told("The marks weren't recognized")
    // The first attempt to film fails while the slowed machine is still burning. The huge factor
    // lets the job finish at once, and the second attempt succeeds.
    await press({ action: 'speed', factor: 1e6 })
    await machineIs('idle')
    await tap('Start')
    await told('Camera calibrated')
    await page.waitForURL(/#\/main/)
    const kept = await page.evaluate(() =>
      JSON.parse(localStorage['second-correct-params-' + DE.deviceManager.machine!.info.snCode]),
    )
    // The focal length equals the 18 that `/height` answers. The points lie 200 inside the corners
    // that the model gives: 0 becomes 200 and 1200 becomes 1000.
    expect(kept).toMatchObject({ pointString: '200,200;1000,200;200,1000;1000,1000', correctFocalLen: 18 })

    await show('/device-setting')
    await open()
    await leave()
    // The connection drops while the question about leaving is open; the page must go to the main
    // screen and take the question with it.
    await press({ action: 'drop' })
    await page.waitForURL(/#\/main/)
    await page.getByText('Stop calibrating?').waitFor({ state: 'detached' })

    await press({ action: 'material', value: '1234' })
    await show('/editor')
    await page.waitForFunction(() => DE.projectStore.flags.haveOpenProject && dCanvasManager.pages.canvas)
    await page.getByRole('navigation').getByRole('button', { name: 'Camera' }).tap()
    await page.locator('.action-sheet').getByRole('button', { name: 'Camera' }).tap()
    await tap('Got it')
    await told('recognized a different material')
    await shot('photo')
    await tap('Use it')
    await told('no parameters for the recognized material')

    // Sets the flag from the page itself; the text expected next is that of the model's own
    // `PhoneCalibrate` screen.
    await page.evaluate(() => DE.deviceManager.machine!.update({ isCalibrating: true }))
    await told('Its head is calibrated here')
    expect(app.errors).toEqual([])
  })
})
