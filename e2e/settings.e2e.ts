/*
 * Walks through the settings as a user does, with a simulated cloud beside the app. The cloud and
 * the host settings file must exist before the app starts, because the file carries the cloud's
 * address and the developer code. The tests share one app and build on each other: each begins on
 * the settings page, so a test that leaves it has to come back. Controls are found by their
 * visible names, which change with the language.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { GraphicsDisplay } from '@/canvas/scene/display/graphics'
import { startCloud, type Cloud } from '../machines/cloud/cloud'
import { drawShapes } from './editor'
import { openTouch } from './hand'
import { pickOption, placeOf, pressBack, startApp, type App } from './harness'

let app: App
let cloud: Cloud
let dataFolder = ''
beforeAll(async () => {
  cloud = await startCloud()
  // A small set of texts for the cloud to deliver. One has a placeholder that must be filled in,
  // the other an unmatched brace that must not spoil the rest.
  const texts = { setting: { copyright: 'Newer than {previousYear}', unit: 'A { breaks nothing' } }
  const tables = { 'package.json': { version: '99.0.0' }, 'en-US.json': texts }
  const files = Object.entries(tables).map(([name, content]) => [name, strToU8(JSON.stringify(content))])
  const bytes = Buffer.from(zipSync(Object.fromEntries(files)))
  cloud.contents.offer('lmr-l10n', { version: '99.0.0', name: 'texts.zip', bytes })
  dataFolder = await mkdtemp(join(tmpdir(), 'lathmere-e2e-'))
  await writeFile(
    join(dataFolder, 'host-settings.json'),
    JSON.stringify({ searchNetwork: false, cloud: cloud.url, developerCode: 'green-42' }),
  )
  app = await startApp({ dataFolder })
  await tap('Agree and continue')
  await app.page.getByRole('link', { name: 'Settings' }).tap()
})
afterAll(async () => {
  // If starting failed halfway, app or cloud is still undefined, and the optional calls let the
  // rest be cleared away.
  await app?.close()
  await cloud?.close()
  await rm(dataFolder, { recursive: true, force: true })
})

const button = (name: string | RegExp) => app.page.getByRole('button', { name })
/**
 * A string matches any part of a button's name, regardless of case, so several can fit and the
 * first is taken.
 */
const tap = (name: string | RegExp) => button(name).first().tap()

async function pick(setting: string, option: string) {
  await tap(setting)
  await pickOption(app.page.getByRole('dialog', { name: setting }), option)
}

test('the back key closes a note, and leaves the settings open', async () => {
  const note = app.page.getByRole('dialog', { name: 'Vector quality' })
  await tap('Note')
  await note.waitFor()
  await pressBack(app.page)
  await note.waitFor({ state: 'hidden' })
  // The About button belongs to the settings page, so seeing it proves that the back key closed no
  // more than the note.
  await button('About').waitFor()
})

test('language, unit and fill are kept after a reload and hold in the editor', async () => {
  const { page } = app
  const fill = page.getByRole('switch', { name: 'Display vector fill' })
  await pick('Unit', 'in')
  await fill.tap()
  // Cancel must bring the switch back to its former state, true. The second tap is confirmed with
  // OK, and so it is false after the reload.
  await tap('Cancel')
  await expect.poll(() => fill.getAttribute('aria-checked')).toBe('true')
  await fill.tap()
  await tap('OK')
  await pick('Language', '简体中文')
  // This one name shows both choices at once: the language it is written in and the inch as unit.
  await button('单位 英寸').waitFor()

  await page.reload()
  await button('单位 英寸').waitFor()
  await pick('语言', 'English')
  await expect.poll(() => fill.getAttribute('aria-checked')).toBe('false')

  await tap('Back')
  await tap('Create your first project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: 'TK2' }).tap()
  // A project counts as ready when it is open and no longer loading; drawing earlier could meet
  // the loading.
  await page.waitForFunction(() => DE.projectStore.flags.haveOpenProject && !DE.projectStore.flags.isLoading)
  // The shape asks for a fill, yet the setting keeps it from being shown. Its size is 50.8 / 25.4
  // = 2 by 25.4 / 25.4 = 1 inches, which is the label awaited below.
  await drawShapes(page, { id: 'filled', x: 10, y: 10, width: 50.8, height: 25.4, isFill: true })
  const isFillShown = () =>
    page.evaluate(() => (dCanvasManager.pages.canvas!.elements.find()[0] as GraphicsDisplay).enableFill)
  await expect.poll(isFillShown).toBe(false)
  await page.getByText('2 × 1 in').waitFor()
  await tap('Back')
  // The project is thrown away, and the way back to the settings leaves the app where the next
  // test expects it.
  await tap('Discard')
  await page.getByRole('link', { name: 'Settings' }).tap()
  expect(app.errors).toEqual([])
})

test('a user signs in, takes another name and leaves', async () => {
  const { page } = app
  await tap('Log in')
  // The login form lives in an iframe, which page locators do not reach into by themselves.
  const form = page.frameLocator('#passport-modal-iframe')
  await form.getByLabel('E-mail').fill('ada@example.com')
  await form.getByLabel('Password').fill('correct horse')
  await form.getByRole('button').tap()
  await tap('Rename ada')
  await page.getByRole('textbox').fill('Countess')
  await tap('OK')
  await button('Rename Countess').waitFor()
  await tap('Log out')
  await button('Log in').waitFor()
})

test('the About page leads to a newer application, with texts that came from the cloud', async () => {
  cloud.contents.offer('lathmere', { version: '99.0.0', name: 'app', bytes: Buffer.from('app') })
  await tap('About')
  // The placeholder is filled with the current year minus one, so this text can only have come
  // from the delivered package.
  await app.page.getByText(`Newer than ${new Date().getFullYear() - 1}`).waitFor()
  // The wait is set up before the tap, otherwise a quick request could pass unseen. The request
  // itself is enough; its answer is not looked at.
  const download = app.context.waitForEvent('request', (request) => request.url().startsWith(cloud.url))
  await Promise.all([download, tap(/Version.*v99\.0\.0/)])
})

test('five quick taps and the code open the developer page', async () => {
  const { page } = app
  const touch = await openTouch(page)
  const { middle } = await placeOf(page.getByRole('heading', { name: 'Lathmere' }))
  const enter = async (code: string) => {
    for (let taps = 0; taps < 5; taps++) {
      await touch('touchStart', middle)
      // Without places, the touch ends for the finger that was down, so each round is one complete
      // tap.
      await touch('touchEnd')
    }
    await page.getByRole('dialog').getByRole('textbox').fill(code)
    await tap('OK')
  }
  await enter('wrong')
  await page.getByText('密码错误').waitFor()
  // By then the first taps are forgotten.
  await page.getByText('密码错误').waitFor({ state: 'detached' })
  await enter('green-42')
  await page.getByRole('textbox', { name: '检测软件更新的版本号' }).fill('0.1')
  await page.getByRole('group', { name: '设备搜索列表显示IP地址' }).getByRole('button', { name: '显示' }).tap()
  if (process.env.SHOTS) await page.screenshot({ path: join(process.env.SHOTS, 'developer.png') })
  // Saving reloads the page. Waiting for the load together with the tap makes sure the values are
  // read from the page that follows.
  await Promise.all([page.waitForEvent('load'), tap('保存')])
  const stored = await page.evaluate(() => [localStorage.mockAppVersion, localStorage.displayIp, localStorage.testEnv])
  // The undefined entry says that testEnv was not stored at all.
  expect(stored).toEqual(['0.1', 'Reveal', undefined])
})
