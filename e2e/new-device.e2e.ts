/*
 * Leads a TK2 from its box into the home network, once through an open hotspot and once through a
 * locked one with failures on the way. Before each test a new app starts with the machine reset to
 * its box, and the page is brought to the search for machines, so neither test depends on the
 * other. The tests work both sides in turn: tap and text drive the wizard, while press and light
 * act on the machine and watch it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { pressAt, startApp, stateOf, type App } from './harness'
import { createShots } from './shots'

/**
 * Any value other than pad, or none, means a phone.
 */
const screen = process.env.SCREEN === 'pad' ? 'pad' : 'phone'
let app: App
beforeEach(async () => {
  app = await startApp({ machines: ['TK2'], screen })
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
  await press({ action: 'box' })
  await tap('Agree and continue')
  await tap('Connect machine')
})
afterEach(() => app?.close())

const press = (action: object) => pressAt(app.machines[0], action)
const light = async () => (await stateOf(app.machines[0])).values.Light
/**
 * Takes the last of several matches, which is the one latest in the document when a dialog repeats
 * a name of the page below.
 */
const tap = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).last().tap()
/**
 * Without exact, a string matches any part of a text and ignores case; a few words of a sentence
 * are enough.
 */
const text = (words: string | RegExp) => app.page.getByText(words).first().waitFor()
const shot = createShots(`wizard-${screen}`, () => app.page)

/**
 * Both tests pass here, the second one twice, because trying again leads through the preparation
 * once more.
 */
async function prepare() {
  await text('Set up TK2')
  await app.page.getByText("I've completed these steps").tap()
  await shot('hotspot')
  await tap('Next')
}

const foundMachine = () => app.page.getByRole('dialog').getByRole('button', { name: 'TK2' })

test('a machine from its box joins the home network, with an open hotspot by itself', async () => {
  const { page } = app
  await text('No machine found')
  await shot('nothing-found')
  await tap('Add machine')
  await text('TK3')
  await shot('models')
  await tap('TK2')
  await page.getByRole('textbox', { name: 'Enter the password' }).fill('short')
  // A WPA passphrase has at least eight characters and this one has five, so the wizard must not
  // go on.
  await expect.poll(() => page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await page.getByRole('textbox', { name: 'Enter the password' }).fill('correct horse')
  await page.getByText('Remember password').tap()
  await shot('home')
  await tap('Next')
  await press({ action: 'locked', on: false })
  await prepare()
  await text('Joining the machine')
  await shot('searching')
  // The button is held only once the wizard is searching, so the waiting page is seen first.
  await press({ action: 'hold' })
  await expect.poll(light).toBe('white')
  await text(/Has the light of TK2 turned green/)
  await shot('done')
  // The wizard asks about the light while it may still be white, so green is waited for before
  // answering.
  await expect.poll(light).toBe('green')
  await tap('Done')
  await foundMachine().waitFor()
  await shot('found')
  // The password was to be remembered, yet it must not be readable in localStorage. That it was
  // kept shows below, where the field is filled by itself.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('correct horse')

  await tap('Add machine')
  await tap('TK2')
  await expect.poll(() => page.getByRole('textbox', { name: 'Enter the password' }).inputValue()).toBe('correct horse')
})

test('a locked hotspot is joined by hand; what went wrong is tried again, and every step has a way back', async () => {
  const { page } = app
  await press({ action: 'locked', on: true })
  await press({ action: 'hold' })
  await tap('Add machine')
  await tap('TK2')
  await page.getByRole('textbox', { name: 'Enter the password' }).fill('correct horse')
  await tap('Next')
  await prepare()
  await text('Open your phone')
  await shot('join')
  await tap('Open Wi-Fi settings')
  await text('Phone settings')
  await shot('phone-settings')
  await tap(/Back to Lathmere/)
  // Coming back without having joined anything must lead to a hint, not to the next step.
  await text("Your phone isn't on a hotspot")
  await shot('not-joined')

  await tap('Open Wi-Fi settings')
  await tap(/Quorvel_TK2_v2_0001/)
  await page.getByRole('textbox', { name: 'Password' }).fill('wrong')
  await tap('Join')
  await text('can’t be joined')
  await shot('refused')
  await page.getByRole('textbox', { name: 'Password' }).fill('lathmere')
  await tap('Join')
  await page.getByRole('button', { name: /Quorvel.*Connected/ }).waitFor()
  // It goes off just as it is to be told.
  const isTold = (url: URL) => !!url.searchParams.get('req_target_url')?.includes('/net')
  // Has to be in place before the return to the app, which sends the details. With times at 1 only
  // the first attempt breaks, and the later one gets through.
  await page.route(isTold, (route) => route.abort(), { times: 1 })
  await tap(/Back to Lathmere/)
  await text("Couldn't send the Wi-Fi details")
  await shot('failed')

  await tap('Try again')
  // The name typed or found before is still there after the failure.
  await expect.poll(() => page.getByRole('textbox', { name: 'Wi-Fi name' }).inputValue()).toBe('HomeNetwork')
  await tap('Next')
  await text('Set up TK2')
  await tap('Back')
  await text('Choose a Wi-Fi network')
  await tap('Next')
  // The phone has stayed on the hotspot, so this round needs no trip to its settings.
  await prepare()
  await text(/Has the light of TK2 turned green/)
  await tap('Done')
  await foundMachine().tap()
  await text('Connected')
  expect(app.errors).toEqual([])
})
