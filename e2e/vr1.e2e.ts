import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { placeOf, pressAt, startApp, stateOf, untilStarted, type App } from './harness'
import { compareBed, drawForTwoLights, FILL, outlineOf, WHOLE } from './two-lights'

const screen = process.env.SCREEN === 'pad' ? 'pad' : 'phone'
let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['VR1'], screen, speed: 5 })
})
afterAll(() => app?.close())

const tap = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first().tap()
async function tapSheet(name: string) {
  const button = app.page.locator('.common-modal').getByRole('button', { name, exact: true })
  await placeOf(button)
  await button.tap()
}
const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const press = (action: object) => pressAt(app.machines[0], action)
const machine = (part: string) => expect.poll(async () => (await stateOf(app.machines[0]))[part])

let shots = 0
/** For whoever wants to look at the road: SHOTS names a folder. */
async function shot(name: string) {
  if (!process.env.SHOTS) return
  await app.page.waitForTimeout(600)
  const path = join(process.env.SHOTS, `${screen}-${String(++shots).padStart(2, '0')}-${name}.png`)
  await app.page.screenshot({ path })
}

test(
  'a drawing for both light sources is framed as it is selected, and burnt where it lies',
  { timeout: 180_000 },
  async () => {
    const { page } = app
    await tap('Agree and continue')
    await tap('Connect machine')
    await page.getByRole('dialog').getByRole('button', { name: 'VR1' }).tap()
    await tap('Done')
    // The safety training can wait.
    if (screen === 'phone') await tap('Cancel')
    else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
    await tap('New project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    await drawForTwoLights(page)

    await tap('Process')
    await tapSheet('Framing')
    await machine('outline').toEqual([outlineOf(WHOLE)])
    await page.evaluate("dCanvasManager.selectSpecDisplays(['fill'])")
    await machine('outline').toEqual([outlineOf(FILL)])
    await shot('framing')
    await tapSheet('Process')
    await page.waitForURL(/#\/process/)
    await tap('Got it')
    await shot('preview')
    await tap(screen === 'phone' ? 'Send to machine' : 'Start')
    await machine('state').toBe('ready')
    await shot('ready')
    await press({ action: 'start' })
    await told('Preheating the infrared laser')
    await shot('heating')
    await told('Processing')
    await tap('Pause')
    await told('Paused')

    await page.reload()
    await untilStarted(page)
    await page.waitForFunction("DE.deviceManager.deviceInfo?.status === 'PAUSE_PROCESS'")
    await tap('Continue editing')
    await shot('reloaded')
    await press({ action: 'start' })
    await press({ action: 'speed', factor: 1e6 })
    // Its page comes by itself.
    await told('Job complete')
    await shot('finished')
    await compareBed(app.machines[0])

    await press({ action: 'speed', factor: 5 })
    await tap('Process again')
    await tap(screen === 'phone' ? 'Send to machine' : 'Start')
    await machine('state').toBe('ready')
    await press({ action: 'start' })
    await told('Processing')
    await tap('Cancel')
    await tap('OK')
    await machine('state').toBe('idle')
    await machine('complaints').toEqual([])
    expect(app.errors).toEqual([])
  },
)

test.runIf(screen === 'phone')(
  'the extender is lined up before its first job, and the head is brought into focus',
  async () => {
    const { page } = app
    await page.waitForURL(/#\/editor/)
    await tap('Settings')
    await page.evaluate("DE.deviceManager.machine.host.editor.changePage('mode', 'LASER_EXTENDER')")
    await tap('Calibrate now')
    await tap('Next')
    await told('Step 2: Fix loosely')
    await tap('Next')
    await machine('activity').toBe('framing')
    await shot('lining-up')
    await tap('Next')
    await told('Step 4: Done')
    await tap('Done')
    await page.waitForURL(/#\/editor/)
    await machine('activity').toBe(null)

    await tap('Initialize')
    await tap('Confirm')
    await tap(/^Thickness/)
    for (const key of ['5', 'Confirm']) await tap(key)
    await expect.poll(async () => (await stateOf(app.machines[0])).values['Head height']).toBe('87.6 mm')
    await page.getByRole('button', { name: 'Thickness 5' }).waitFor()
    expect(app.errors).toEqual([])
  },
)
