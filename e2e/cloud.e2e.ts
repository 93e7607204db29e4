import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startCloud, type Cloud } from '../machines/cloud/cloud'
import { drawShapes } from './editor'
import { startApp, type App } from './harness'

let app: App
let cloud: Cloud
let dataFolder = ''
beforeAll(async () => {
  cloud = await startCloud()
  dataFolder = await mkdtemp(join(tmpdir(), 'lathmere-e2e-'))
  await writeFile(join(dataFolder, 'host-settings.json'), JSON.stringify({ searchNetwork: false, cloud: cloud.url }))
  app = await startApp({ dataFolder })
  await app.page.getByRole('button', { name: 'Agree and continue' }).tap()
})
afterAll(async () => {
  await app?.close()
  await cloud?.close()
  await rm(dataFolder, { recursive: true, force: true })
})

test('a user signs in on the account pages and is known after a reload', async () => {
  const { page, errors } = app
  const openAccount = () => page.evaluate(() => DE.userCenterManager.login())
  // The window of a phone on its side is lower than the account page.
  const upright = page.viewportSize()!
  await page.setViewportSize({ width: upright.height, height: upright.width })
  await openAccount()
  await page.getByRole('button', { name: '×' }).tap()
  await page.setViewportSize(upright)

  await openAccount()
  const form = page.frameLocator('#passport-modal-iframe')
  await form.getByLabel('E-mail').fill('ada@example.com')
  await form.getByLabel('Password').fill('correct horse')
  await form.getByLabel('Password').press('Enter')
  await page.waitForFunction(() => DE.userCenterManager.userInfo.value)
  await expect.poll(() => page.locator('#passport-modal-iframe').count()).toBe(0)

  await page.reload()
  await page.waitForFunction(() => globalThis.DE?.userCenterManager)
  const user = await page.evaluate(async () => {
    const { userCenterManager } = DE
    await userCenterManager.requestUserInfo()
    return userCenterManager.userInfo.value
  })
  expect(user).toMatchObject({ userName: 'ada' })
  expect(errors).toEqual([])
})

test('a project goes to the cloud space, is renamed, opened and copied back there, and removed', async () => {
  const { page, errors } = app
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).first().tap()
  const choose = async (action: string) => {
    await tap('More')
    await page.locator('.action-sheet').getByRole('button', { name: action, exact: true }).tap()
  }
  await page.evaluate(async () => {
    const { deviceManager, projectStore } = DE
    await deviceManager.changeDevice('TK2')
    await projectStore.create()
  })
  await drawShapes(page, { id: 'box', x: 10, y: 10, width: 30, height: 20 })
  await page.evaluate(async () => {
    const { projectStore } = DE
    await projectStore.renameCurrent('Coaster')
    await projectStore.writeFileAndLeave()
  })
  await page.getByRole('link', { name: 'Projects' }).tap()
  await page.getByRole('tab', { name: 'Cloud' }).tap()
  await page.getByText('No cloud projects yet').waitFor()
  await page.getByRole('tab', { name: 'On this device' }).tap()
  await choose('Upload to cloud')
  await page.getByText('Uploaded').waitFor()

  await page.getByRole('tab', { name: 'Cloud' }).tap()
  await page.getByText('1/10 projects used').waitFor()
  const cloudTab = page.locator('.van-tab__panel').nth(1)
  await cloudTab.getByRole('button', { name: 'More' }).tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'Rename', exact: true }).tap()
  await page.getByRole('textbox').fill('Round coaster')
  await tap('OK')
  await cloudTab.getByText('Round coaster').waitFor()

  await cloudTab.getByRole('button', { name: 'More' }).tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'Download', exact: true }).tap()
  await page.getByText('Downloaded').waitFor()
  await page.getByRole('tab', { name: 'On this device' }).tap()
  await expect.poll(() => page.locator('.van-tab__panel').first().locator('.project-card').count()).toBe(2)

  await page.getByRole('tab', { name: 'Cloud' }).tap()
  await cloudTab.getByRole('button', { name: 'Round coaster' }).tap()
  await page.waitForURL(/#\/editor/)
  const isOpen = 'DE.projectStore.current?.name === "Round coaster" && !DE.projectStore.flags.isLoading'
  await page.waitForFunction(isOpen)
  expect(await page.evaluate(() => dCanvasManager.pages.canvas!.page.toJSON('all').length)).toBe(1)
  await page.evaluate(() => DE.projectStore.writeFileAndLeave())

  await page.goto(app.url)
  await page.getByRole('link', { name: 'Projects' }).tap()
  await page.getByRole('tab', { name: 'Cloud' }).tap()
  await cloudTab.getByRole('button', { name: 'More' }).tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'Delete', exact: true }).tap()
  await page.locator('.tip-modal').getByRole('button', { name: 'Delete' }).tap()
  await page.getByText('No cloud projects yet').waitFor()
  expect(errors).toEqual([])
})

test('a recommended project is liked and opened', async () => {
  const { page, errors } = app
  await page.getByRole('link', { name: 'Home' }).tap()
  const likes = page.locator('article').filter({ hasText: 'Fox key tag' }).getByRole('button').last()
  const before = Number(await likes.innerText())
  await likes.tap()
  await expect.poll(() => likes.innerText()).toBe(String(before + 1))
  await page.getByRole('button', { name: 'Fox key tag' }).tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'Open', exact: true }).tap()
  await page.waitForFunction(() => DE.projectStore.current?.name === 'Fox key tag' && !DE.projectStore.flags.isLoading)
  expect(await page.evaluate(() => dCanvasManager.pages.canvas!.page.toJSON('all').length)).toBeGreaterThan(3)
  await page.evaluate(() => DE.projectStore.writeFileAndLeave())
  expect(errors).toEqual([])
})

test('the user is offered a newer application, and may be reminded later', async () => {
  const { page } = app
  const description = { en: 'Two lasers at once', zh: '' }
  cloud.contents.offer('lathmere', { version: '99.0.0', name: 'app', bytes: Buffer.from('app'), description })
  await page.goto(app.url)
  await page.getByText('Two lasers at once').waitFor()
  await page.getByRole('button', { name: 'Later' }).tap()
  await page.getByText('Two lasers at once').waitFor({ state: 'detached' })
  cloud.contents.offer('lathmere', { version: '1.0.0', name: 'app', bytes: Buffer.from('app') })
})

test('an update of the page is offered, fetched, checked and shown after the restart', async () => {
  const { page } = app
  const files = { 'index.html': strToU8('<head></head><h1>The new page</h1>'), 'hotfix/a.js': strToU8('1') }
  const description = { en: 'Rounder corners', zh: '' }
  const update = { version: '99.0.0', name: 'page.zip', bytes: zipSync(files), description }
  cloud.contents.offer('lmr-mobile-hotfix', update)
  await page.goto(app.url)
  await page.getByText('Rounder corners').waitFor()
  await page.getByRole('button', { name: 'Update now' }).tap()
  await page.getByRole('button', { name: 'Restart' }).tap()
  await page.getByRole('heading', { name: 'The new page' }).waitFor()
})
