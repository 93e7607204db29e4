import { afterAll, beforeAll, expect } from 'vitest'
import { drawShapes, setParameters, tapOnPage } from './editor'
import { pickOption, placeOf, pressAt, startApp, stateOf, type App } from './harness'
import { createShots } from './shots'

/**
 * What every test of a machine model taps, waits for and looks at. SCREEN=pad takes the road on a pad. Other machines
 * may be there, too.
 */
export function machineRoad(model: string, speed = 5, usual: 'phone' | 'pad' = 'phone', others: string[] = []) {
  const screen = (process.env.SCREEN ?? usual) === 'pad' ? 'pad' : 'phone'
  let app: App
  beforeAll(async () => {
    app = await startApp({ machines: [model, ...others], screen, speed })
  })
  afterAll(() => app?.close())

  const machine = (part: string) => expect.poll(async () => (await stateOf(app.machines[0]))[part])
  const shot = createShots(`${model.toLowerCase()}-${screen}`, () => app.page)
  const tap = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first().tap()
  const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
  /** Waits for a job that waits for the machine's button. Hastened jobs could be over before their page hears of them. */
  async function untilReady() {
    await machine('state').toBe('ready')
    await told('Ready to start')
  }

  return {
    get app() {
      return app
    },
    screen,
    tap,
    async tapSheet(name: string) {
      const button = app.page.locator('.common-modal').getByRole('button', { name, exact: true })
      await placeOf(button)
      await button.tap()
    },
    /** Chooses an option of a field: from a wheel on phones, from a menu on pads. */
    async choose(field: string, option: string) {
      const { page } = app
      if (screen === 'pad') {
        await page.getByRole('combobox', { name: field }).tap()
        await page.getByRole('option', { name: option, exact: true }).tap()
      } else {
        await page.getByRole('button', { name: new RegExp(`^${field}`) }).tap()
        await pickOption(page.getByRole('dialog', { name: field }), option)
      }
    },
    /** Types the number of a field. */
    async type(field: string, text: string) {
      const { page } = app
      await tap(new RegExp(`^${field}`))
      await page.getByRole('dialog').getByRole('textbox').last().press('ControlOrMeta+a')
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
    },
    /** Phones have their forms in a sheet over the canvas. */
    async closeSheet() {
      if (screen !== 'phone') return
      const sheet = app.page.locator('.common-modal:visible')
      await sheet.getByRole('button', { name: 'Close' }).tap()
      await sheet.waitFor({ state: 'hidden' })
    },
    tapOnPage: (x: number, y: number) => tapOnPage(app.page, x, y),
    told,
    /** Answers a message once those that go by themselves have gone: it would move up from under the finger. */
    async answer(name: string) {
      const messages = app.page.locator('.kit-toast')
      const passing = messages.filter({ hasNot: app.page.getByRole('button', { name: 'Close' }) })
      await expect.poll(() => passing.count()).toBe(0)
      await messages.getByRole('button', { name, exact: true }).tap()
    },
    untilReady,
    /** Does something at the machine itself. */
    press: (action: object) => pressAt(app.machines[0], action),
    machine,
    shot,
    /** Leads from the first start to a new project, with the machine connected. */
    async openEditor() {
      const { page } = app
      await tap('Agree and continue')
      await tap('Connect machine')
      await page.getByRole('dialog').getByRole('button', { name: model }).tap()
      await tap('Done')
      // The safety training can wait.
      if (screen === 'phone') await tap('Cancel')
      else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
      await tap('New project')
      await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
      await page.waitForURL(/#\/editor/)
    },
    /** A shape with lines of half the power, in millimetres. */
    async draw([x, y, width, height]: readonly number[]) {
      await drawShapes(app.page, { id: 'shape', x, y, width, height })
      await setParameters(app.page, 'shape', { power: 50 })
    },
    /** Leads from the preview until the machine waits for its button. */
    async sendJob() {
      await app.page.waitForURL(/#\/process/)
      await tap('Got it')
      await shot('preview')
      await tap(/^(Send to machine|Start)$/)
      await untilReady()
      await shot('ready')
    },
  }
}
