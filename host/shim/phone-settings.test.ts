// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PageHost } from './page-host'
import { PhoneSettings } from './phone-settings'

/** Longer than the list of networks stays as it is. */
const SLOW = 3000
const REFUSED = 1

const networks = [
  { ssid: 'Locked', hasPassword: true },
  { ssid: 'Open', hasPassword: false },
]
const answers: Record<string, (...parameters: any[]) => unknown> = {
  getWifiList: () => JSON.stringify(networks),
  getWifiName: () => '',
  isWifiOpen: () => true,
  readPhoneSettings: () => ({}),
  connectWifi: () => new Promise((done) => setTimeout(done, SLOW, REFUSED)),
}
const host = { call: async (_: string, name: string, ...about: unknown[]) => answers[name](...about) } as PageHost

const layer = () => document.body.lastElementChild!.shadowRoot!
const row = (name: string) => [...layer().querySelectorAll('li')].find((item) => item.textContent!.includes(name))!
const tap = (name: string) => row(name).querySelector('button')!.click()

beforeEach(async () => {
  vi.useFakeTimers()
  HTMLDialogElement.prototype.showModal = () => {}
  new PhoneSettings(host).open()
  await vi.advanceTimersByTimeAsync(0)
})
afterEach(() => vi.useRealTimers())

test('the field for a password is there after a slow attempt without one, and only for the network tapped last', async () => {
  tap('Locked')
  await vi.advanceTimersByTimeAsync(SLOW)
  expect(row('Locked').querySelector('input')).not.toBeNull()

  tap('Open')
  await vi.advanceTimersByTimeAsync(SLOW)
  networks.push({ ssid: 'New', hasPassword: false })
  await vi.advanceTimersByTimeAsync(SLOW)
  expect(row('New')).toBeDefined()

  tap('Locked')
  await vi.advanceTimersByTimeAsync(SLOW / 2)
  tap('Open')
  await vi.advanceTimersByTimeAsync(SLOW / 2)
  expect(row('Locked').querySelector('input')).toBeNull()
})
