import {
  fieldsOf,
  INSTALLER_PORT,
  sendFirmware,
  versionOf,
  type CallTable,
  type Driver,
  type FirmwareRules,
  type Link,
} from '@lathmere/framework'
import type { Nl1 } from './info'

export const FIRMWARE_ID = 'lmr-nl1-firmware'
export const FIRMWARE: FirmwareRules = { settling: { delay: 30_000, tries: 20, pause: 2000 } }

function isTaken(reply: unknown): void {
  if (String(fieldsOf(reply).result).toLowerCase() !== 'ok') throw new Error('the machine refused the firmware')
}

const installer = { port: INSTALLER_PORT, timeout: 0, read: isTaken }

const CALLS = {
  versions: { url: '/system', params: { action: 'version_v2' }, read: fieldsOf },
  announce: { url: '/upgrade_version', ...installer },
  takeScript: { url: '/script', method: 'post', headers: { 'Content-Type': 'text/plain' }, ...installer },
  takePackage: { url: '/package', method: 'post', ...installer },
  burn: { url: '/burn', params: { reboot: 'true' }, ...installer },
  forget: { url: '/removeupgradetag' },
} satisfies CallTable

/** The machine runs a script that comes with its firmware, and needs it first. */
export function firmwareOf(
  { model, app: { files } }: Nl1,
  link: Link,
): Pick<Driver, 'readVersion' | 'install' | 'forgetUpdate'> {
  const calls = link.calls(CALLS)
  return {
    async readVersion() {
      const versions = await calls.versions()
      const parts = fieldsOf(versions.version)
      return [{ contentId: FIRMWARE_ID, contentVersion: versionOf(versions), parts }]
    },
    async install({ files: [firmware, script] }, { signal, onProgress }) {
      const [data, commands] = await Promise.all([files.readBlob(firmware.path), files.readText(script.path)])
      const { version = {}, sub_version } = await calls.versions({ signal })
      const params = { machine_type: model.productID, sub_version, version: JSON.stringify(version) }
      await calls.announce({ params, signal })
      onProgress(0.1)
      await calls.takeScript({ data: commands, signal })
      onProgress(0.2)
      const follow = (share: number) => onProgress(0.2 + share * 0.3)
      await sendFirmware(data.size, { signal, onProgress: follow }, (about) => calls.takePackage({ data, ...about }))
      await calls.burn({ signal })
      onProgress(0.6)
    },
    forgetUpdate: () => calls.forget(),
  }
}
