import { sleep } from '@/common/timing'
import { compareVersionPadded, parseVersion } from '@/common/versions'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import type { UpdateCheckResult } from '@/app/cloud/versions'
import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import { ResourceUpdater } from '@/app/updates/resource-updater'
import { readIdentity, type AccessoryModel } from './accessory-link'
import { reconnect, renewLink } from './connect-accessory'
import type { UpgradeState } from './upgrade-state'

/** Limit for sending the firmware (ms). */
const UPLOAD_TIME = 300_000
/** Time that the accessory takes to restart with it (ms). */
const RESTART_MS = 1000
/** Progress that the user sees after the download and after sending (percent); the rest is the restart. */
const DOWNLOADED = 30
const SENT = 90

/** Installs the firmware that was found and offered. */
export async function upgradeFirmware(state: UpgradeState): Promise<void> {
  const { accessory, found } = state
  state.isOffered = false
  if (!accessory || !found || state.upgrade === 'running') return
  state.upgrade = 'running'
  state.percent = 0
  try {
    await renewLink(state, accessory)
    await install(state, accessory, found)
    sensorsTrack('deviceUpgrade', { result: 'success' })
    state.upgrade = 'done'
    state.found = undefined
  } catch (error) {
    appLogger.warn('accessory upgrade', error)
    sensorsTrack('deviceUpgrade', { result: 'fail', failReason: String((error as Error)?.message ?? error) })
    state.isDoubtful = true
    state.upgrade = 'failed'
  }
}

async function install(state: UpgradeState, accessory: AccessoryModel, found: UpdateCheckResult): Promise<void> {
  const { deviceID, type, subType } = accessory
  const bytes = await fetchFirmware(accessory, found, (share) => {
    state.percent = Math.floor(DOWNLOADED * share)
  })
  state.percent = DOWNLOADED
  await DeApi.bluetooth.uploadFirmware(bytes, deviceID, type, subType, UPLOAD_TIME, (percent) => {
    if (percent >= 0) state.percent = DOWNLOADED + Math.floor(((SENT - DOWNLOADED) * percent) / 100)
  })
  state.percent = SENT
  await sleep(RESTART_MS)
  if (!(await reconnect(accessory))) throw new Error('it did not come back')
  state.isInBootLoader = false
  Object.assign(state, await readIdentity(accessory, state.serialNumber))
  const version = parseVersion(state.version)?.join('.')
  if (!version || compareVersionPadded(version, found.latestVersion, { onlyShared: true }) !== 0)
    throw new Error(`it has ${state.version || 'no version'} instead of ${found.latestVersion}`)
}

async function fetchFirmware(
  accessory: AccessoryModel,
  found: UpdateCheckResult,
  onProgress: (share: number) => void,
): Promise<Uint8Array> {
  const { fileHelper } = DeApi
  const updater = new ResourceUpdater({ resId: accessory.contentId, dest: `${DeApi.appDataPath}/temporary` })
  updater.checkResult = found
  const file = await updater.download({ useTimestamp: true, onProgress })
  if (!file) throw new Error('nothing was downloaded')
  try {
    await updater.checkDigest(file)
    return await fileHelper.readBytes(file)
  } finally {
    fileHelper.delete(file).catch((error: unknown) => appLogger.warn('left behind', file, error))
  }
}
