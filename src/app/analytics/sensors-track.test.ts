import { beforeEach, expect, test, vi } from 'vitest'
import { registerService } from '../services'
import { gtmDeviceException, setAnalyticsDevice } from './identities'
import { replayStoredSensorEvents, sensorsTrack } from './sensors-track'

const host = vi.hoisted(() => {
  let events: any[] = []
  return {
    isOnline: true,
    getOsPlatform: async () => 'Android',
    openNative: { isNetConnection: async () => host.isOnline },
    database: {
      getAllSensorEventInfo: async () => events,
      insertSensorEventInfo: async (event: any) => void events.push(event),
      deleteAllSensorEventInfo: async () => {
        events = []
      },
    },
  }
})
vi.mock('../services/de-api', () => ({ DeApi: host }))

const device = { connected: true, ip: '192.168.40.1' }
registerService('deviceManager', () => ({ deviceInfo: device }) as any)

const client = { track: vi.fn(), registerPage: vi.fn(), bind: vi.fn() }
beforeEach(() => {
  vi.clearAllMocks()
  Object.assign(globalThis, { lathmereAnalytics: client })
})

test('events on a hotspot of a machine wait for a start with internet, and are dropped only once they are sent', async () => {
  vi.useFakeTimers()
  sensorsTrack('buttonClick', { elementId: 'framing' })
  expect(client.track).not.toHaveBeenCalled()

  device.connected = false
  const start = async (isOnline: boolean) => {
    host.isOnline = isOnline
    void replayStoredSensorEvents()
    await vi.advanceTimersByTimeAsync(100)
    const kept = (await host.database.getAllSensorEventInfo()).length
    await vi.advanceTimersByTimeAsync(200)
    return kept
  }
  await start(false)
  expect(client.track).not.toHaveBeenCalledWith('buttonClick', expect.anything())
  expect(await start(true)).toBe(1)
  expect(client.track).toHaveBeenCalledWith('buttonClick', { elementId: 'framing' })
  expect(await host.database.getAllSensorEventInfo()).toEqual([])
  vi.useRealTimers()
})

test('an exception belongs to its own machine, and the one in use is registered again', () => {
  gtmDeviceException({ code: 1 })
  setAnalyticsDevice({ id: 'TK1', snCode: 'A', showVersion: '', version: 3 })
  expect(client.registerPage.mock.lastCall![0].deviceInfo).toMatchObject({ version: '3', extId: 'TK1' })
  gtmDeviceException({ code: 2 }, { snCode: 'A' })
  expect(client.registerPage).toHaveBeenCalledTimes(1)
  gtmDeviceException({ code: 3 }, { snCode: 'B' })
  expect(client.bind.mock.calls.map(([, value]) => value)).toEqual(['A', 'B', 'A'])
  expect(client.track).toHaveBeenCalledTimes(3)
})
