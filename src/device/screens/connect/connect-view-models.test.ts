// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { registerService } from '@/app/services'
import {
  CancelConnectByIpEvent,
  ConnectByIpEvent,
  ConnectHotspotEvent,
  ConnectJoinedHotspotEvent,
  ConnectWifiDeviceEvent,
  FindDeviceByWifiEvent,
  GetHotspotListEvent,
  GetJoinedHotspotNameEvent,
  ReconnectByIpEvent,
  ReconnectWifiDeviceEvent,
  SelectHotspotEvent,
  type HotspotInfo,
} from '../../connect-events'
import type { DiscoveredDevice } from '../../types'
import { HotspotJoinedViewModel } from './hotspot-joined-view-model'
import { IpViewModel } from './ip-view-model'
import { WifiDirectAndroidViewModel } from './wifi-direct-android-view-model'
import { WifiViewModel } from './wifi-view-model'

const phone = vi.hoisted(() => ({
  network: 'Home',
  isSilent: false,
  passwords: {} as Record<string, string>,
  stored: {} as Record<string, any>,
}))
vi.mock('@/app/services/de-api', () => ({
  DeApi: {
    permission: { isGrantedLocationPermission: async () => true },
    wifi: {
      async isWifiOpen() {
        if (phone.isSilent) throw new Error('no answer')
        return true
      },
      getWifiName: async () => phone.network,
      getWifiList: async () =>
        JSON.stringify(
          ['Home', 'Quorvel_VR3_v2_9F2C', 'Quorvel_VR1_ABCD'].map((ssid) => ({ ssid, hasPassword: true, level: -45 })),
        ),
      connectWifi: async (ssid: string, password: string) => {
        if (phone.passwords[ssid] !== password) return 0
        phone.network = ssid
        return -1
      },
    },
  },
}))
vi.mock('@/app/files/protected-storage', () => ({
  protectedStorage: {
    get: async (name: string) => phone.stored[name],
    set: async (name: string, value: unknown) => {
      phone.stored[name] = value
    },
  },
}))
vi.spyOn(console, 'warn').mockImplementation(() => {})

const machine = (ip: string, product = 'TK2', snCode = 'A') =>
  ({ ip, product, extId: product, snCode, connectIdentity: ip }) as DiscoveredDevice

/** A machine, as far as it is asked for. */
const met = (snCode: string) => ({
  driver: {},
  model: { id: 'TK2', traits: { headIsIdentity: true } },
  info: { snCode, power: 10, status: 'IDLE' },
})

let manager: ReturnType<typeof createManager>
const createManager = () => ({
  currentInstanceId: 'TK2:A:10',
  machine: met('A'),
  extId: 'TK2',
  connected: true,
  deviceInfo: { snCode: 'A' },
  connectIdentityList: ['10.0.0.2'],
  getSupportedExtIds: () => ['TK2', 'VR3', 'QX403'],
  getConnectDevice: () => undefined,
  wifiList: async (onFound: (list: DiscoveredDevice[]) => void) =>
    onFound(['10.0.0.2', '192.168.40.1'].map((ip) => machine(ip)).concat(machine('10.0.0.9', 'NEW'))),
  stopWifiList: () => {},
  connect: vi.fn(async (record: { connectIdentity?: string }) => met(record.connectIdentity!)),
  choose: vi.fn(async () => undefined),
  closeConnect: vi.fn(),
  confirmSwitch: vi.fn(async () => true),
  mayBeAtWork: ({ info }: { info: { status: string } }) => info.status === 'START_PROCESS',
})
const getInfoByIp = vi.fn(async (ip: string): Promise<DiscoveredDevice | undefined> => machine(ip, 'TK2', 'B'))

registerService('deviceManager', () => new Proxy({}, { get: (_, name) => Reflect.get(manager, name) }) as any)
registerService('deviceService', () => ({ getInfoByIp }) as any)
const extManager = {
  deviceConnectList: { VR3: { id: 'VR3', name: 'VR3' } },
  getTagNameById: (id: string) => id.replace('QX403', 'VR3'),
}
registerService('extManager', () => extManager as any)

beforeEach(() => {
  vi.clearAllMocks()
  getInfoByIp.mockImplementation(async (ip) => machine(ip, 'TK2', 'B'))
  manager = createManager()
})
afterEach(() => void vi.useRealTimers())

test.each([
  ['192.168.1.07', true],
  ['10.0.0.255', true],
  ['192.168.1.256', false],
  ['192.168.1.012', false],
  [' 192.168.1.7', false],
  ['192.168.1', false],
])('the address "%s" is taken: %s', async (ip, isTaken) => {
  const view = new IpViewModel()
  await view.sendEvent(new ConnectByIpEvent(ip))
  expect(manager.connect.mock.calls.length).toEqual(Number(isTaken))
  expect(!!view.uiEffect.showToast).toEqual(!isTaken)
})

test('by address: another model is asked about first, a failure can be tried again, a cancelled attempt is silent', async () => {
  const view = new IpViewModel()
  getInfoByIp.mockResolvedValueOnce(machine('10.0.0.4', 'VR3', 'V'))
  manager.confirmSwitch.mockResolvedValueOnce(false)
  await view.sendEvent(new ConnectByIpEvent('10.0.0.4'))
  expect(manager.connect.mock.calls.length).toBe(0)
  expect(view.uiEffect).toEqual({})

  getInfoByIp.mockReturnValueOnce(new Promise(() => {}))
  const attempt = view.sendEvent(new ConnectByIpEvent('10.0.0.5'))
  await Promise.resolve()
  await vi.waitFor(() => expect(getInfoByIp).toHaveBeenCalledTimes(2))
  await view.sendEvent(new CancelConnectByIpEvent())
  await attempt
  expect(view.uiState.connectLoadingVisible).toBe(false)
  expect(view.uiEffect).toEqual({})

  manager.connect.mockRejectedValueOnce(new Error('busy'))
  await view.sendEvent(new ConnectByIpEvent('10.0.0.5', { closesLast: true }))
  expect(view.uiEffect.connectFail).toEqual({ failReason: 'busy' })
  await view.sendEvent(new ReconnectByIpEvent())
  expect(view.uiEffect.connectSuccess).toEqual({})
  expect(manager.closeConnect.mock.calls).toEqual([['TK2:A:10']])
  await view.sendEvent(new ReconnectByIpEvent())
  expect(manager.connect).toHaveBeenCalledTimes(2)
})

test('who tries again after an address was silent is asked about another model there, but only once', async () => {
  const view = new IpViewModel()
  getInfoByIp.mockResolvedValueOnce(undefined)
  await view.sendEvent(new ConnectByIpEvent('10.0.0.4'))
  expect(view.uiEffect.connectFail).toBeTruthy()

  getInfoByIp.mockResolvedValue(machine('10.0.0.4', 'VR3', 'V'))
  manager.connect.mockRejectedValueOnce(new Error('busy'))
  await view.sendEvent(new ReconnectByIpEvent())
  await view.sendEvent(new ReconnectByIpEvent())
  expect(manager.connect).toHaveBeenCalledTimes(2)
  expect(manager.confirmSwitch).toHaveBeenCalledOnce()
})

test('the search offers known models outside their own network; a connected one needs no new connection', async () => {
  const view = new WifiViewModel()
  phone.isSilent = true
  await view.sendEvent(new FindDeviceByWifiEvent())
  expect(view.uiState.isWifiOpen).toBe(true)
  expect(view.uiState.wifiDevicesLoading).toBe(false)
  phone.isSilent = false
  await view.sendEvent(new FindDeviceByWifiEvent())
  expect(view.uiState.wifiDeviceList.map(({ ip }) => ip)).toEqual(['10.0.0.2'])
  await view.sendEvent(new ConnectWifiDeviceEvent(machine('10.0.0.2')))
  expect(view.uiEffect.connectSuccess).toEqual({})
  expect(manager.connect.mock.calls.length).toBe(0)

  manager.choose.mockRejectedValueOnce(new Error('broken'))
  await view.sendEvent(new ConnectWifiDeviceEvent(machine('10.0.0.3')))
  expect(view.uiEffect.connectFail).toEqual({})
  expect(manager.closeConnect.mock.calls).toEqual([['TK2:10.0.0.3:10']])
  await view.sendEvent(new ReconnectWifiDeviceEvent())
  expect(view.uiState.currentConnectedDevice?.ip).toBe('10.0.0.3')
  view.onDestroy()
})

test('a network with a known password is joined; one that no longer works is asked for again', async () => {
  vi.useFakeTimers()
  manager.extId = 'QX403'
  phone.passwords = { Quorvel_VR3_v2_9F2C: 'old-password' }
  const view = new WifiDirectAndroidViewModel()
  await view.sendEvent(new GetHotspotListEvent())
  const [hotspot] = view.uiState.hotspotList as HotspotInfo[]
  expect(view.uiState.hotspotList).toHaveLength(1)
  expect(hotspot.name).toBe('VR3')
  expect(hotspot.extId).toBe('VR3')

  await view.sendEvent(new SelectHotspotEvent(hotspot))
  expect(view.uiEffect.routeToSetPassword).toEqual(hotspot)
  await view.sendEvent(new ConnectHotspotEvent(hotspot.ssid, 'old-password'))
  expect(phone.stored).toEqual({ HOTSPOT_PASSWORD_MAP: { [hotspot.ssid]: 'old-password' } })

  phone.network = 'Home'
  const joining = view.sendEvent(new SelectHotspotEvent(hotspot))
  await vi.advanceTimersByTimeAsync(500)
  await joining
  expect(view.uiEffect.connectDeviceByIp).toEqual({ ip: '192.168.40.1', asksFirst: true })
  expect(manager.confirmSwitch).not.toHaveBeenCalled()

  phone.network = 'Home'
  phone.passwords = {}
  await view.sendEvent(new SelectHotspotEvent(hotspot))
  expect(phone.stored.HOTSPOT_PASSWORD_MAP).toEqual({ [hotspot.ssid]: '' })
})

test('a machine that works is kept when the user turns to another one', async () => {
  const view = new WifiViewModel()
  for (const status of ['START_PROCESS', 'IDLE']) {
    manager.machine.info.status = status
    await view.sendEvent(new ConnectWifiDeviceEvent(machine('10.0.0.3'), { closesLast: true }))
    expect(manager.closeConnect).toHaveBeenCalledTimes(Number(status === 'IDLE'))
  }
  view.onDestroy()
})

test('the joined network names its machine, and a connection to another one ends first', async () => {
  vi.useFakeTimers()
  phone.network = 'Quorvel_VR3_v2_9F2C'
  const view = new HotspotJoinedViewModel()
  const reading = view.sendEvent(new GetJoinedHotspotNameEvent())
  await vi.advanceTimersByTimeAsync(800)
  await reading
  expect(view.uiState).toMatchObject({ productType: 'VR3', extId: 'VR3', hotspotName: '9F2C' })
  await view.sendEvent(new ConnectJoinedHotspotEvent())
  expect(manager.closeConnect).toHaveBeenCalledWith('TK2:A:10')
  expect(view.uiEffect.connectDeviceByIp).toEqual({ ip: '192.168.40.1' })
})
