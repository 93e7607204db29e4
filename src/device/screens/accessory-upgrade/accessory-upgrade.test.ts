// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { registerService } from '@/app/services'
import { createAccessoryUpgrade } from './accessory-upgrade'

const phone = vi.hoisted(() => ({
  tellStatus: (_isConnected: boolean) => {},
  /** The accessory answers for as long as its link lives. */
  isAlive: true,
}))
vi.mock('@/app/services/de-api', () => {
  const connect = async () => {
    phone.isAlive = true
    phone.tellStatus(true)
    return true
  }
  return {
    DeApi: {
      fileHelper: {},
      bluetooth: {
        listenConnectStatus: (listener: typeof phone.tellStatus) => {
          phone.tellStatus = listener
        },
        startConnect: connect,
        reconnect: connect,
        disconnect: async () => true,
        async sendCmdData() {
          if (!phone.isAlive) throw new Error('no answer')
          return [0xf0, 70, 0x10, 0, 0, 0, 0xf7]
        },
      },
    },
  }
})
vi.mock('@/app/cloud/versions', () => ({ checkResourceVersion: async () => ({ latestVersion: '2' }) }))
const told: string[] = []
registerService('modal', () => ({ showToast: ({ msg }: { msg: string }) => told.push(msg) }) as any)

const fan = { contentId: 'fan', name: 'Fan', deviceID: 70, type: 70, subType: 99, snCmd: 'M310' }
let upgrade: ReturnType<typeof createAccessoryUpgrade>
beforeEach(async () => {
  vi.useFakeTimers()
  told.length = 0
  upgrade = createAccessoryUpgrade(async () => true)
  await upgrade.select(fan)
})
afterEach(() => vi.useRealTimers())

test('a link that breaks as soon as it was made does not count', async () => {
  void upgrade.connect()
  await vi.advanceTimersByTimeAsync(1000)
  phone.tellStatus(false)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(upgrade.state.step).toBe('connect')
  expect(upgrade.state.link).toBe('failed')
  expect(told).toEqual(['device.connect.connect_break'])
})

test('a link that has died without a word is made anew by the next try', async () => {
  void upgrade.connect()
  await vi.advanceTimersByTimeAsync(3000)
  phone.isAlive = false
  await vi.advanceTimersByTimeAsync(10_000)
  expect(upgrade.state.step).toBe('upgrade')
  expect(upgrade.state.isOffered).toBe(false)
  await upgrade.check()
  expect(upgrade.state.isOffered).toBe(true)
})
