import { appLogger } from '../log/app-logger'
import { newId } from '@/common/ids'
import { DeApi } from '../services/de-api'
import { hasService, services } from '../services'
import { getAnalyticsClient, type AnalyticsProperties } from './client'

/** A phone on a machine's own hotspot has no internet. */
const HOTSPOT_DEVICE_IP = '192.168.40.1'
const REPLAY_DELAY = 200

function isOnHotspot() {
  const device = hasService('deviceManager') ? services.deviceManager.deviceInfo : undefined
  return !!device?.connected && device.ip === HOTSPOT_DEVICE_IP
}

/** Records an event; without internet it is kept and goes out at the next start. */
export function sensorsTrack(eventName: string, properties: AnalyticsProperties = {}): void {
  if (!getAnalyticsClient()) return
  if (!isOnHotspot()) return trackDirect(eventName, properties)
  const event = { id: newId(), eventName, jsonData: JSON.stringify(properties) }
  DeApi.database
    .insertSensorEventInfo(event)
    .catch((error: unknown) => appLogger.warn('event not kept', eventName, error))
}

export function trackDirect(eventName: string, properties?: AnalyticsProperties): void {
  getAnalyticsClient()?.track(eventName, properties)
}

export async function reportOsPlatform(): Promise<void> {
  if (getAnalyticsClient()) sensorsTrack('getOsDetailInfo', { OS: await DeApi.getOsPlatform() })
}

/** Sends what an earlier run had to keep. The store is emptied only after that, so a crash loses nothing. */
export async function replayStoredSensorEvents(): Promise<void> {
  if (!getAnalyticsClient()) return
  reportOsPlatform().catch((error) => appLogger.warn('no platform to report', error))
  try {
    const isOnline = await DeApi.openNative.isNetConnection()
    const events = await DeApi.database.getAllSensorEventInfo()
    appLogger.info('kept events', events?.length, isOnline)
    if (!isOnline || !events?.length) return
    await new Promise((resolve) => setTimeout(resolve, REPLAY_DELAY))
    for (const { eventName, jsonData } of events) trackDirect(eventName, JSON.parse(jsonData))
    await DeApi.database.deleteAllSensorEventInfo()
  } catch (error) {
    appLogger.warn('kept events stay', error)
  }
}
