import { ref } from 'vue'
import { UI_EVENT } from '@/common/enums'
import { isPad, showDialog, translate } from '@/kit'
import type { DeviceExt } from '../../core/device-ext'
import { modal } from '../../messages/modal'
import { CheckType } from '../../processing/base-processing'

/** What every model's settings may ask of the application. */
export function useDeviceActions(ext: DeviceExt) {
  const { appContext } = ext
  const shouldUpdate = ref(!!ext.extInfo.shouldUpdate)
  const hasUpdated = ref(!!ext.extInfo.hasUpdate)
  const isExporting = ref(false)

  /** Whether there is newer software for the machine's model. */
  async function checkExtVersion(): Promise<void> {
    if (hasUpdated.value) return
    const { instanceId, version } = appContext
    const platform = isPad() ? 'pad' : 'mobile'
    shouldUpdate.value = await appContext.checkShouldUpdate({ instanceId, platformVersion: version, platform })
  }

  async function updateExt(extId: string, _instanceId: string, onDone?: () => void): Promise<void> {
    await appContext.uploadExt({ extId, instanceId: appContext.instanceId, createBy: 'MANUAL', callback: onDone })
    hasUpdated.value = !!ext.extInfo.hasUpdate
  }

  async function setDeviceName(text: string): Promise<void> {
    const name = text.trim()
    if (!name) return void modal.showToast({ msg: 'device.setting.name_is_empty', icon: 'info' })
    await ext.apis?.setDeviceName({ data: { deviceName: name } })
    appContext.updateDeviceSettingInfo({ name })
  }

  /** The network of a machine carries its name, and ends with it. */
  async function modifyDeviceName(answer: (isConfirmed: boolean) => void): Promise<void> {
    const isSure = await showDialog({
      title: translate('mobile.connect.modify_device_name'),
      message: translate('mobile.connect.modify_device_name_dialog_tip'),
      confirmButtonText: translate('mobile.common.confirm'),
      cancelButtonText: translate('mobile.common.cancel'),
      showCancelButton: true,
      closeOnClickOverlay: false,
    }).then(
      () => true,
      () => false,
    )
    answer(isSure)
  }

  async function exportGcode(): Promise<void> {
    if (isExporting.value) return
    isExporting.value = true
    let isLeft = false
    // Asked about parameters that are not set yet, the user may want to set them.
    const goBack = () => {
      isLeft = true
      appContext.router.back()
    }
    ext.on(UI_EVENT.SET_PARAMETERS, goBack)
    try {
      const { checkStatus, msg } = await ext.processing.checkProcess(CheckType.ExportGCode)
      const isDone = checkStatus && (await appContext.exportGCodeFile(ext.instanceId)) !== 'fail'
      if (!isDone && !isLeft) modal.showToast({ msg: msg || 'device.setting.export_fail', icon: 'error' })
    } finally {
      ext.off(UI_EVENT.SET_PARAMETERS, goBack)
      isExporting.value = false
    }
  }

  return {
    ...{ shouldUpdate, hasUpdated, isExporting, checkExtVersion },
    ...{ updateExt, setDeviceName, modifyDeviceName, exportGcode },
    closeConnect: () => appContext.closeConnect(),
    showWifiConfig: () => appContext.router.push('/configWifiByHotspot'),
  }
}
