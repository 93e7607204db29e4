import { afterAll, beforeAll, expect, test } from 'vitest'
import { Accessories } from '../../machines/accessories/accessories'
import { useControl } from '../../machines/panel/controls'
import { startWithZz1 } from './app'
import { startWithAccessories } from './with-accessories'

const accessories = new Accessories()
const { fan, purifier } = accessories
let app: Awaited<ReturnType<typeof startWithZz1>>
beforeAll(async () => {
  const start = (address: string) => startWithAccessories(address, accessories)
  app = await startWithZz1(start, { model: 'accessory-model.ts' })
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
  await tap('Agree and continue')
  await tap('Connect machine')
  await app.page.getByRole('dialog').getByRole('button', { name: 'ZZ1' }).tap()
  await tap('Done')
})
afterAll(() => app?.close())

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true })
const tap = (name: string | RegExp) => button(name).last().tap()
const told = (text: string) => app.page.getByText(text).first().waitFor()

async function link(name: string) {
  await app.page.getByRole('listitem').filter({ hasText: name }).getByRole('button', { name: 'Connect' }).tap()
  await told(`${name} connected`)
  await app.page.getByRole('dialog').waitFor({ state: 'detached' })
}

async function pick(setting: string, option: string) {
  await app.page.getByRole('button', { name: setting }).first().tap()
  const sheet = app.page.getByRole('dialog', { name: setting })
  await app.page.locator('.van-popup-slide-bottom-enter-active').waitFor({ state: 'detached' })
  // A click would first scroll to it, and then perhaps confirm it.
  await sheet.getByRole('option', { name: option, exact: true }).dispatchEvent('click')
  await sheet.getByRole('option', { name: option, exact: true, selected: true }).waitFor()
  await sheet.getByRole('button').last().tap()
  await sheet.waitFor({ state: 'detached' })
}

async function forget(name: string) {
  await tap('Ignore')
  await told(`ignore ${name}`)
  await tap('Ignore')
  await app.page.getByText(name, { exact: true }).waitFor({ state: 'detached' })
}

test('a fan and a purifier are linked to a machine, set, watched and forgotten', async () => {
  const { page } = app
  await tap(/ZZ1.* Connected/)
  await tap('Accessories')
  await tap('Add Bluetooth accessories')
  await link('Aerwall™ RV2_4601')
  await tap('Add Bluetooth accessories')
  await told('Connected')
  await link('Aerwall™ KT2_4501')

  await pick('Airflow adjustment', '4')
  await expect.poll(() => fan.gear).toBe(4)
  await pick('Control method', 'Auto')
  await button('Work mode Regular mode').waitFor()
  expect(fan.isAutomatic).toBe(true)
  await pick('Airflow level', 'Auto')
  await expect.poll(() => purifier.isAutomatic).toBe(true)

  await tap('Filter lifetime')
  await page.getByRole('progressbar', { name: 'Pre-filter' }).waitFor()
  useControl(purifier.controls(), { action: 'filter2', value: 9 })
  await told('Medium Efficiency Filter lifetime is less than 10%')
  await tap('Got it')

  await forget('Aerwall™ KT2_4501')
  await forget('Aerwall™ RV2_4601')
  await told('No accessory connected')
  expect([fan.isPaired, purifier.isPaired]).toEqual([false, false])
  expect(app.errors).toEqual([])
})
