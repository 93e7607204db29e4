import { withTimeout } from '@/common/timing'
import { checkResourceVersion, type UpdateCheckResult } from '@/app/cloud/versions'
import { appLogger } from '@/app/log/app-logger'
import { isInBootLoader, readIdentity } from './accessory-link'
import { renewLink } from './connect-accessory'
import { beginAttempt, showToast, type UpgradeState } from './upgrade-state'

/** Version of an accessory whose upgrade broke off: all others are newer. */
const NO_VERSION = '0.0.0.0'

/** The cloud's word for an accessory whose firmware is the newest; for all else it is a failure. */
const NOTHING_NEWER = 10_000
const ANSWER_LIMIT = 5000

async function findNewer(version: string, contentId: string, deviceId: string): Promise<UpdateCheckResult | undefined> {
  try {
    return (await withTimeout(() => checkResourceVersion(version, contentId, { deviceId }), ANSWER_LIMIT)) ?? undefined
  } catch (error) {
    if ((error as { code?: unknown }).code === NOTHING_NEWER) return undefined
    throw error
  }
}

/** Looks for newer firmware, and offers what it has found. */
export async function checkFirmware(state: UpgradeState): Promise<void> {
  const { accessory } = state
  if (!accessory || state.isChecking) return
  if (state.link !== 'connected' && !state.isDoubtful) return showToast('device.status.please_connect_device')
  const isCurrent = beginAttempt(state)
  state.isChecking = true
  let failure = 'app_v2_2_1.querying_firmware_version'
  try {
    await renewLink(state, accessory)
    if (!state.version) {
      const isWaiting = await isInBootLoader(accessory)
      const identity = isWaiting ? {} : await readIdentity(accessory, state.serialNumber)
      if (!isCurrent()) return
      Object.assign(state, identity, { isInBootLoader: isWaiting })
    }
    failure = 'mobile.common.check_update_fail'
    const version = state.isInBootLoader ? NO_VERSION : state.version
    const found = await findNewer(version, accessory.contentId, state.serialNumber)
    if (!isCurrent()) return
    state.found = found
    state.isOffered = !!found
    if (!found) showToast('device.firmware.latest_firmware', 'success')
  } catch (error) {
    appLogger.warn('accessory firmware was not asked for', error)
    if (!isCurrent()) return
    state.isDoubtful = true
    showToast(failure, 'error')
  } finally {
    state.isChecking = false
  }
}
