import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { placeOf, pressAt, startApp, stateOf, type App } from './harness'
import { compareBed, drawForTwoLights, FILL, outlineOf, WHOLE } from './two-lights'

const screen = process.env.SCREEN === 'pad' ? 'pad' : 'phone'
let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['VR3'], screen, speed: 5 })
})
afterAll(() => app?.close())

const tap = (name: string) => app.page.getByRole('button', { name, exact: true }).first().tap()
async function tapSheet(name: string) {
  const button = app.page.locator('.common-modal').getByRole('button', { name, exact: true })
  await placeOf(button)
  await button.tap()
}
const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const machine = (part: string) => expect.poll(async () => (await stateOf(app.machines[0]))[part])

let shots = 0
/** For whoever wants to look at the road: SHOTS names a folder. */
async function shot(name: string) {
  if (!process.env.SHOTS) return
  await app.page.waitForTimeout(600)
  const path = join(process.env.SHOTS, `vr3-${screen}-${String(++shots).padStart(2, '0')}-${name}.png`)
  await app.page.screenshot({ path })
}

test(
  'a drawing for both light sources travels as one package, and is burnt where it lies',
  { timeout: 120_000 },
  async () => {
    const { page } = app
    await tap('Agree and continue')
    await tap('Connect machine')
    await page.getByRole('dialog').getByRole('button', { name: 'VR3' }).tap()
    await tap('Done')
    // The safety training can wait.
    if (screen === 'phone') await tap('Cancel')
    else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
    await shot('home')
    await tap('New project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    await drawForTwoLights(page)
    await shot('editor')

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
    await pressAt(app.machines[0], { action: 'speed', factor: 1e6 })
    await pressAt(app.machines[0], { action: 'start' })
    await told('Job complete')
    await shot('finished')
    await compareBed(app.machines[0])
    await machine('complaints').toEqual([])
    expect(app.errors).toEqual([])
  },
)

test('the machine measures the material and focuses on it', { timeout: 60_000 }, async () => {
  const { page } = app
  await tap('Done')
  await page.waitForURL(/#\/editor/)
  await pressAt(app.machines[0], { action: 'thickness', value: 12 })
  if (screen === 'phone') await tap('Settings')
  await shot('form')
  await tap('Auto measure')
  await page.getByRole('button', { name: 'Thickness 12' }).waitFor()
  await shot('measured')
  await page.evaluate(`DE.deviceManager.machine.host.router.push('/device-setting')`)
  await shot('settings')
  expect(app.errors).toEqual([])
})
