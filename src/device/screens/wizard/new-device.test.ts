// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { registerService } from '@/app/services'
import type { Traits } from '@/extension-framework'
import { WifiDirectAndroidViewModel } from '../connect/wifi-direct-android-view-model'
import { homePasswords } from './home-passwords'
import {
  ConfigDeviceWifiEvent,
  GetPhoneWifiNameEvent,
  NewDeviceViewModel,
  SelectModelEvent,
  TakeStepEvent,
  TryConnectEvent,
} from './new-device-view-model'

/**
 * Vitest lifts the vi.mock factories above the imports, so the state they share must be lifted
 * too. The mocks read its fields at each call, which lets a test move the phone by plain
 * assignment.
 */
const phone = vi.hoisted(() => ({
  network: 'Home',
  around: [] as { ssid: string; hasPassword: boolean; level: number }[],
  stored: {} as Record<string, unknown>,
  request: vi.fn(async (_request: object) => ({ result: 'ok' })),
}))
vi.mock('@/app/services/de-api', () => ({
  DeApi: {
    wifi: {
      getWifiName: async () => phone.network,
      getWifiList: async () => JSON.stringify(phone.around),
      // Joining succeeds at once. joinHotspot goes by the network name that it reads afterwards,
      // not by this answer.
      connectWifi: async (ssid: string) => {
        phone.network = ssid
        return -1
      },
    },
  },
}))
vi.mock('@/app/files/protected-storage', () => ({
  protectedStorage: {
    // A missing name gives undefined, the case in which homePasswords.read moves a plain password
    // over.
    get: async (name: string) => phone.stored[name],
    set: async (name: string, value: unknown) => {
      phone.stored[name] = value
    },
  },
}))
vi.mock('@/app/http/api-request', () => ({ request: phone.request }))

registerService('deviceManager', () => ({ getSupportedExtIds: () => [] }) as any)
registerService('extManager', () => ({ deviceConnectList: {} }) as any)
const card = { id: 'TK2', name: 'TK2', deviceWifi: 'Quorvel_TK2_XXXXXX', traits: { wifiSetup: 'text' } as Traits }
const hotspot = (ssid: string, level: number, hasPassword = false) => ({ ssid, level, hasPassword })

let device: NewDeviceViewModel
// The order matters: choosing the model leads to "home", and only in that step does the phone's
// network become the one to join. The last move leaves the tests in "hotspot" with wifiName
// "Home".
beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  phone.network = 'Home'
  phone.around = []
  phone.stored = {}
  device = new NewDeviceViewModel()
  device.sendEvent(new SelectModelEvent(card))
  await device.sendEvent(new GetPhoneWifiNameEvent())
  device.sendEvent(new TakeStepEvent('next'))
})
afterEach(() => {
  device.onDestroy()
  vi.useRealTimers()
})

/** From the machine's hotspot on, with the phone looking for it. */
const search = () => void device.sendEvent(new TryConnectEvent(new WifiDirectAndroidViewModel()))

test('the strongest open hotspot of the model is joined; a home network is told there, and nowhere else', async () => {
  device.updateState({ wifiPwd: 'secret words' })
  phone.network = 'Quorvel_TK1_v2_0009'
  // The phone is in a TK1's hotspot while the card is a TK2, so the password must not go out.
  expect(await device.sendEvent(new ConfigDeviceWifiEvent())).toBe(false)
  expect(phone.request).not.toHaveBeenCalled()

  search()
  await vi.advanceTimersByTimeAsync(5000)
  expect(device.uiState.step).toBe('hotspot')
  const weak = hotspot('Quorvel_TK2_v2_0001', -70)
  const strong = hotspot('Quorvel_TK2_v2_0002', -50)
  // The TK1 has the best level, -20, but is another model; of the two that remain, -50 beats -70.
  phone.around = [hotspot('Quorvel_TK1_v2_0003', -20), weak, strong]
  await vi.advanceTimersByTimeAsync(3000)
  expect(device.uiState.step).toBe('send')
  expect(phone.network).toEqual(strong.ssid)
  // In the machine's network it is still the home's that is told.
  await device.sendEvent(new GetPhoneWifiNameEvent())
  expect(await device.sendEvent(new ConfigDeviceWifiEvent())).toBe(true)
  expect(phone.request.mock.lastCall).toEqual([expect.objectContaining({ data: 'Home secret words' })])
})

// A locked hotspot ends the search at the first look, so its time of 100 makes the first advance 0
// ms. With nothing around, the step must still be "hotspot" at 29,900 ms and "join" at 30,100.
test.each([
  ['a locked hotspot', [hotspot('Quorvel_TK2_v2_0001', -50, true)], 100],
  ['no hotspot within half a minute', [], 30_000],
])('%s is left to the user', async (_, around, time) => {
  phone.around = around
  search()
  await vi.advanceTimersByTimeAsync(time - 100)
  if (time > 100) expect(device.uiState.step).toBe('hotspot')
  await vi.advanceTimersByTimeAsync(200)
  expect(device.uiState.step).toBe('join')
  expect(phone.network).toBe('Home')
})

test('networks that the phone passes through on its way to the machine are not told to it', async () => {
  device.updateState({ wifiPwd: 'secret words' })
  // The last network is the machine's own, as ConfigDeviceWifiEvent would otherwise answer false.
  // In "hotspot" these names change phoneWifi, but neither wifiName nor wifiPwd.
  for (const network of ['', 'Neighbours', 'Quorvel_TK2_v2_0001']) {
    phone.network = network
    await device.sendEvent(new GetPhoneWifiNameEvent())
  }
  expect(await device.sendEvent(new ConfigDeviceWifiEvent())).toBe(true)
  expect(phone.request.mock.lastCall).toEqual([expect.objectContaining({ data: 'Home secret words' })])
})

test('who goes back while the phone searches is not led on by what it finds', async () => {
  search()
  await vi.advanceTimersByTimeAsync(1000)
  device.sendEvent(new TakeStepEvent('back'))
  phone.around = [hotspot('Quorvel_TK2_v2_0001', -50)]
  // Going back aborted the attempt, so the loop ends after its 2000 ms sleep without another look.
  // The 40 seconds also outlast TRY_TIME, whose end must not move the step either.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(device.uiState.step).toBe('home')
  expect(phone.network).toBe('Home')
})

test('a password that was kept in plain text is still known, and moves to the protected storage', async () => {
  localStorage.setItem('wifi_pwOffice', 'plain words')
  // Only in "home" is a new network name taken over, and the password kept for it read.
  device.sendEvent(new TakeStepEvent('back'))
  phone.network = 'Office'
  await device.sendEvent(new GetPhoneWifiNameEvent())
  expect(device.uiState.wifiName).toBe('Office')
  expect(device.uiState.wifiPwd).toBe('plain words')
  expect(localStorage.getItem('wifi_pwOffice')).toBe(null)
  // Reading "Home" during the setup stored nothing, so the moved password is the single entry.
  expect(phone.stored).toEqual({ wifi_pwOffice: 'plain words' })
  await homePasswords.save('Office', '')
  expect(await homePasswords.read('Office')).toBe('')
})
