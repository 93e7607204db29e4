import { ref, shallowRef } from 'vue'
import type { UpdateCheckResult } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { services } from '../services'

/** What the check needs of a machine's extension. */
interface CheckedExt {
  id: string
  initDeviceInfo(): Promise<unknown>
  /** Offers what it finds; without `isManual` only when the user has not put it off lately. */
  checkFirmwareShouldUpdate(isManual: boolean): Promise<unknown>
}

/** Looks for new firmware of the connected machine, which its extension offers. */
export class FirmwareUpdateChecker {
  readonly lastCheckResult = shallowRef<UpdateCheckResult>()
  readonly isFirmwareUpdating = ref(false)
  /** The extension that the last result belongs to. */
  ext: CheckedExt | undefined

  /** With `force` it is offered although the user asked to be reminded later. */
  async checkUpdateFirmware(ext: CheckedExt, force = false): Promise<UpdateCheckResult | undefined> {
    if (!services.deviceManager.connected) return undefined
    this.lastCheckResult.value = undefined
    await ext.initDeviceInfo()
    const result = (await ext.checkFirmwareShouldUpdate(force)) as UpdateCheckResult | undefined
    if (!result) return undefined
    appLogger.info('[检测固件更新,检测结果]=>', result)
    this.ext = ext
    this.lastCheckResult.value = result
    return result
  }
}
