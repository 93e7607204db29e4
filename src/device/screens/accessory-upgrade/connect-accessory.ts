import { sleep } from '@/common/timing'
import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import { isOfModel, type AccessoryModel } from './accessory-link'
import { beginAttempt, showToast, type UpgradeState } from './upgrade-state'

/** Limits for a first link, and for one that is made anew (ms). */
const CONNECT_TIME = 12_000
const RECONNECT_TIME = 15_000
/** Time until a fresh link answers (ms). */
const FIRST_ANSWER = 500
/** Times for which a new link is watched before it counts, and for which its success is shown (ms). */
const SETTLING_MS = 2000
const SUCCESS_SHOWN_MS = 1000

/** Takes note of links that break, and of those that come back by themselves. */
export const watchLink = (state: UpgradeState): void =>
  DeApi.bluetooth.listenConnectStatus((isConnected) => {
    if (state.step !== 'upgrade') {
      const hadLink = state.link === 'watched' || state.link === 'connected'
      if (!isConnected && hadLink) failToConnect(state, 'device.connect.connect_break')
      return
    }
    // An update or a check tells by itself how it has ended.
    const isBusy = state.upgrade === 'running' || state.isChecking
    if (!isConnected && !isBusy) showToast('device.connect.connect_break', 'error')
    state.link = isConnected ? 'connected' : 'none'
  })

function failToConnect(state: UpgradeState, reason: string): void {
  beginAttempt(state)
  state.link = 'failed'
  showToast(reason, 'error')
}

/** Links the chosen accessory. Answers whether it is there, is the right one, and stays. */
export async function connectAccessory(
  state: UpgradeState,
  mayUseBluetooth: () => Promise<boolean | undefined>,
): Promise<boolean> {
  const { accessory } = state
  const isCurrent = beginAttempt(state)
  if (!accessory || !(await mayUseBluetooth()) || !isCurrent()) return false
  state.link = 'connecting'
  const { deviceID, type, subType } = accessory
  const isLinked = await DeApi.bluetooth.startConnect(CONNECT_TIME, deviceID, type, subType).catch(() => false)
  if (!isCurrent()) return false
  if (!isLinked) {
    failToConnect(state, 'device.connect.connect_failed')
    return false
  }
  state.link = 'watched'
  state.isDoubtful = false
  await sleep(FIRST_ANSWER)
  const isRight = isCurrent() && (await isOfModel(accessory).catch(() => false))
  if (!isCurrent()) return false
  if (!isRight) {
    state.link = 'mismatch'
    return false
  }
  await sleep(SETTLING_MS)
  if (!isCurrent()) return false
  state.link = 'connected'
  await sleep(SUCCESS_SHOWN_MS)
  return isCurrent()
}

/** Answers whether the accessory is there. */
export const reconnect = ({ deviceID, type, subType }: AccessoryModel): Promise<boolean> =>
  DeApi.bluetooth.reconnect(RECONNECT_TIME, deviceID, type, subType)

export async function renewLink(state: UpgradeState, accessory: AccessoryModel): Promise<void> {
  if (state.link === 'connected' && !state.isDoubtful) return
  if (!(await reconnect(accessory))) throw new Error('it is not there')
  state.isDoubtful = false
}

export const disconnect = (): void =>
  void DeApi.bluetooth.disconnect().catch((error) => appLogger.warn('accessory stays linked', error))
