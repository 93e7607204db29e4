import { fieldsOf, type Calls, type FirmwareCalls, type FirmwareRules } from '@lathmere/framework'
import type { HTTP } from './http-api'

export const FIRMWARE: FirmwareRules = { settling: { delay: 30_000, tries: 20, pause: 1000 } }

export const firmwareCalls = ({ announceFirmware, install }: Calls<typeof HTTP>): FirmwareCalls => ({
  updateFirmwareHandshake: async () => fieldsOf(await announceFirmware()).result === 'ok',
  updateFirmware: install,
})
