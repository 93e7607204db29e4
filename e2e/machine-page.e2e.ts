import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { TkInfo } from '@/exts/tk/info'
import { pickOption, pressAt, startApp, stateOf, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK2', 'NL1'] })
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
  await tap('Agree and continue')
})
afterAll(() => app?.close())

const button = (name: string | RegExp) => app.page.getByRole('button', { name })
const tap = (name: string | RegExp) => button(name).last().tap()
const text = (words: string) => app.page.getByText(words).first().waitFor()
const toggle = (name: string) => app.page.getByRole('switch', { name })
const power = (on: boolean) => pressAt(app.machines[0], { action: 'power', on })

async function connect() {
  await tap('Connect machine')
  await app.page.getByRole('dialog').getByRole('button', { name: 'TK2' }).tap()
  await tap('Done')
}

/** While its page reads the machine, it holds back all taps; what it has read shows then. */
async function openDetails(machine: RegExp) {
  await tap(machine)
  await text('Hotspot password')
}

async function pick(setting: string, option: string) {
  await tap(setting)
  await pickOption(app.page.getByRole('dialog', { name: setting }), option)
  await button(`${setting} ${option}`).waitFor()
}

test('a machine is renamed and set up on its page, remembers it, and is removed', async () => {
  const { page } = app
  await connect()
  await openDetails(/Simulated TK2 Connected/)
  await text('TK2-SIM-0001')
  await text(app.machines[0].address)
  await tap('Machine name')
  await page.getByRole('textbox').fill('Workshop engraver')
  await tap('Confirm')
  await page.getByRole('heading', { name: 'Workshop engrav' }).waitFor()

  await tap('Working parameters')
  await pick('Flame sensitivity', 'High')
  await toggle('Stop when the machine is moved').tap()
  const offset = page.getByRole('slider').first()
  await offset.focus()
  await offset.press('ArrowRight')
  await page.waitForFunction(() => (DE.deviceManager.deviceInfo as Partial<TkInfo>).redCrossOffsetX === 0.1)
  await pick('Positioning', 'Light spot')

  await page.reload()
  await openDetails(/Workshop engrav Connected/)
  await tap('Working parameters')
  await button('Flame sensitivity High').waitFor()
  await button('Positioning Light spot').waitFor()
  await text('0.1')
  await expect.poll(() => toggle('Stop when the machine is moved').getAttribute('aria-checked')).toBe('true')

  // The machine goes off, and its page with it.
  // The message goes by itself.
  await Promise.all([text('Connection lost'), power(false)])
  await page.waitForURL(/main\/home/)
  await text('Not connected')
  await power(true)
  await openDetails(/Workshop engrav Connected/)
  await tap('Remove this machine')
  await tap('Remove')
  await text('Quorvel TK2')
  await page.reload()
  await text('Quorvel TK2')
  await text('Not connected')
  expect(app.errors).toEqual([])
})

/** Most models are told their networks in records, one in queries and in base64. */
describe.each([
  { model: 'TK2', place: 0, password: 'lathmere' },
  { model: 'NL1', place: 1, password: '60719384' },
])('the networks of a $model', ({ model, place, password }) => {
  const press = (action: object) => pressAt(app.machines[place], action)
  async function connectByHotspot(answer?: string) {
    const { page } = app
    await tap('Connect machine')
    await page.getByRole('tab', { name: 'Hotspot' }).tap()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: `${model} 0001` })
      .tap()
    // One that was given here is known.
    if (answer) {
      await page.getByRole('textbox', { name: 'Enter the password' }).fill(answer)
      await tap('Confirm')
    }
    await tap('Done')
    await tap(/Connected by hotspot/)
    await page.waitForURL(/device-setting/)
    await text('Set up')
  }

  test("the password of the machine's own is changed", async () => {
    const { page } = app
    await press({ action: 'hold' })
    await connectByHotspot(password)
    await tap('Change')
    await page.getByRole('textbox', { name: 'New password', exact: true }).fill('new password')
    await page.getByRole('textbox', { name: 'Repeat the new password' }).fill('new passwort')
    await text("The passwords don't match.")
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/hotspot-password-${model}.png` })
    await page.getByRole('textbox', { name: 'Repeat the new password' }).fill('new password')
    await tap('Save')
    await text('The machine disconnects')
    await tap('Confirm')
    await text('Password changed')
    await page.waitForURL(/main\/home/)
    expect(app.errors).toEqual([])
  })

  test('it is told to join another', async () => {
    const { page } = app
    await connectByHotspot()
    await tap('Set up')
    const name = page.getByRole('textbox', { name: 'Wi-Fi name' })
    // Some tell which networks they see.
    if (model === 'NL1') {
      await name.tap()
      await page.getByRole('dialog').getByRole('button', { name: 'Workshop' }).tap()
    } else await name.fill('Workshop')
    await page.getByRole('textbox', { name: 'Wi-Fi password' }).fill('correct horse')
    await tap('Confirm')
    await text('The machine leaves its hotspot')
    await tap('Confirm')
    await text('Wi-Fi is set up')
    await page.waitForURL(/main\/home/)
    await text('Not connected')
    await expect.poll(async () => (await stateOf(app.machines[place])).values.Network).toBe('Workshop')
    expect(app.errors).toEqual([])
  })
})
