import type { Calls, FirmwareCalls, FirmwareRules } from '@lathmere/framework'
import type { HTTP } from './http-api'

export const FIRMWARE: FirmwareRules = { isSplit: true }

/** Older machines also pass firmware on to their accessories. */
export const firmwareCalls = (calls: Calls<typeof HTTP>): FirmwareCalls => ({
  updateFirmwareHandshake: () => calls.announceFirmware(),
  updateFirmware: calls.install,
  uploadAccessoryFirmware: calls.takeAccessoryFirmware,
  updateAccessoryFirmware: calls.passFirmwareOn,
  updateFirmWareProgress: () => calls.firmwareProgress(),
})
