import { DeApi } from '@/app/services/de-api'
import type { AccessoryModel } from './accessory-link'
import { checkFirmware } from './check-firmware'
import { connectAccessory, disconnect, watchLink } from './connect-accessory'
import { upgradeFirmware } from './install-firmware'
import { beginAttempt, createUpgradeState, type UpgradeState } from './upgrade-state'

/** Brings new firmware to an accessory over Bluetooth, without a machine. Knows no screen. */
export function createAccessoryUpgrade(mayUseBluetooth: () => Promise<boolean | undefined>) {
  const state = createUpgradeState()
  watchLink(state)
  return {
    state,
    async select(accessory: AccessoryModel): Promise<void> {
      const isCurrent = beginAttempt(state)
      if ((await mayUseBluetooth()) && isCurrent()) openAccessory(state, accessory)
    },
    async connect(): Promise<void> {
      if (!(await connectAccessory(state, mayUseBluetooth))) return
      state.step = 'upgrade'
      await checkFirmware(state)
    },
    back: () => goBack(state),
    check: () => checkFirmware(state),
    upgrade: () => upgradeFirmware(state),
    /** Gives up one that turned out to be another model. */
    unlink() {
      disconnect()
      state.link = 'none'
    },
    leave() {
      beginAttempt(state)
      disconnect()
    },
  }
}
export type AccessoryUpgrade = ReturnType<typeof createAccessoryUpgrade>

function openAccessory(state: UpgradeState, accessory: AccessoryModel): void {
  state.accessory = accessory
  state.step = 'connect'
  state.link = 'none'
  state.version = ''
  state.serialNumber = ''
  state.found = undefined
}

/** Leads to the step before. Answers false where that is out of the page. */
function goBack(state: UpgradeState): boolean {
  if (state.upgrade === 'running' || state.isOffered) return true
  if (state.step === 'select') return false
  beginAttempt(state)
  if (state.step === 'connect') void DeApi.bluetooth.cancelScan(state.link === 'connecting').catch(() => undefined)
  disconnect()
  state.step = state.step === 'upgrade' ? 'connect' : 'select'
  state.link = 'none'
  state.upgrade = 'none'
  return true
}
