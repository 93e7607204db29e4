import type { Calls, FirmwareCalls, FirmwareRules } from '@lathmere/framework'
import type { HTTP } from './http-api'

export const FIRMWARE: FirmwareRules = { isSplit: true, settling: { delay: 4000, tries: 300, pause: 1000 } }

export const firmwareCalls = (calls: Calls<typeof HTTP>): FirmwareCalls => ({
  updateFirmwareHandshake: () => calls.announceFirmware(),
  updateFirmware: calls.takeFirmware,
  updateFirmwareBurn: () => calls.burnFirmware(),
})
