import {
  accessoriesOf,
  fieldsOf,
  readReport,
  SYSTEM_CALLS,
  type FirmwareVersion,
  type Model,
} from '@lathmere/framework'
import { deviceConfig as plainConfig, model as plain } from './model'

/** The made-up machine as one that takes accessories, whose firmware comes in packages of their own. */

const { setConfigs, announceFirmware, install } = SYSTEM_CALLS
const CALLS = {
  setConfigs,
  announceFirmware,
  install,
  packages: { url: '/packages', read: (list: unknown) => list as FirmwareVersion[] },
  uploadPart: { url: '/upload', method: 'post', timeout: 0 },
  updatePart: { url: '/parts', timeout: 0 },
  progress: { url: '/partsProgress' },
} as const

export const model: Model = {
  ...plain,
  firmwareContentId: 'lmr-zz1-firmware',
  firmware: { isSplit: true, settling: { delay: 0, tries: 20, pause: 500 } },
  connect(machine, link) {
    const driver = plain.connect(machine, link)
    const calls = link.calls(CALLS)
    const accessories = accessoriesOf(machine, link)
    void accessories.refresh()
    return {
      ...driver,
      accessories,
      read(line) {
        driver.read(line)
        const { type = '', info } = readReport(line) ?? {}
        if (typeof info === 'string') accessories.read({ type, info })
      },
      async readState() {
        machine.update({ packages: await calls.packages() })
      },
      readVersion: calls.packages,
      configure: (kv) => calls.setConfigs({ data: { kv } }),
      firmware: {
        updateFirmwareHandshake: async () => fieldsOf(await calls.announceFirmware()).result === 'ok',
        updateFirmware: calls.install,
        uploadAccessoryFirmware: calls.uploadPart,
        updateAccessoryFirmware: calls.updatePart,
        updateFirmWareProgress: calls.progress,
      },
    }
  },
}

export const deviceConfig = plainConfig
