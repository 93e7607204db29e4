import { reactive } from 'vue'
import type { CheckRefusal } from '../checks/runners'
import type { DeviceExt } from '../core/device-ext'
import type { FirmwareOffer } from './base-firmware'

export type FirmwareStep =
  'changeLog' | 'changeLogForce' | 'appVersionLow' | 'download' | 'upload' | 'updating' | 'success' | 'failed'

/** The last two percent are for the machine, which starts anew. */
const MOST_SENT = 98

/** Leads a machine from its old firmware to the new one. */
export function useFirmwareUpdate(ext: DeviceExt, offer: FirmwareOffer) {
  const { appContext, firmware } = ext
  const { latestVersion, appVersionLow, forceUpdate } = offer
  const currentVersion = ext.deviceInfo.version
  const state = reactive({
    step: (appVersionLow ? 'appVersionLow' : forceUpdate ? 'changeLogForce' : 'changeLog') as FirmwareStep,
    percent: 0,
    /** Where the last attempt failed. */
    failedAt: 'download' as 'download' | 'update',
  })
  let isRunning = false

  const track = (result: object) =>
    appContext.sensorsTrack('updateFirmware', { ...result, currentVersion, latestVersion })

  function go(step: FirmwareStep): void {
    state.step = step
    state.percent = 0
  }
  const follow = (most: number) => (share: number) => (state.percent = Math.min(most, Math.floor(share * 100)))

  async function update(): Promise<void> {
    if (isRunning) return
    if (!ext.connected) return ext.message.info('device.firmware.empty_ext')
    if (appContext.info.isInProcessing) {
      track({ result: 'fail', type: 'busy' })
      return ext.message.info('device.firmware.busy_tips')
    }
    isRunning = true
    // Until the checks of the model have let it pass, the notice stays.
    let hasBegun = false
    const onPassed = () => {
      hasBegun = true
      state.failedAt = 'download'
      go('download')
    }
    try {
      const files = await firmware.download({ onProgress: follow(100) }, onPassed)
      state.failedAt = 'update'
      go('upload')
      await firmware.upload({ files, onProgress: follow(MOST_SENT) })
      go('updating')
      state.percent = MOST_SENT
      if (!(await firmware.checkHasUpdated())) throw new Error('the machine did not come back with the new version')
      offer.forceUpdate = false
      go('success')
      track({ result: 'success' })
      await ext.initDeviceInfo().catch((error) => ext.logWarn('after the firmware update', error))
    } catch (error) {
      ext.logError('firmware', error)
      if (!hasBegun) {
        // A check that refused has said why, one without an answer has not.
        if (!(error as CheckRefusal).key) ext.message.info('common.network_error')
        return
      }
      track({ result: 'fail', type: state.failedAt })
      go('failed')
    } finally {
      isRunning = false
      if (hasBegun && !ext.connected) appContext.tryToConnectExt(ext, 'firmware')
    }
  }

  return { state, update }
}
