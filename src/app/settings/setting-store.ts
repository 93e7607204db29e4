import { reactive, readonly } from 'vue'
import { services } from '../services'

function createStore() {
  const manager = services.settingManager
  return readonly(
    reactive({
      unit: manager.unit,
      quality: manager.quality,
      langKey: manager.langKey,
      appVersion: manager.app_version,
      autoSnapping: manager.enable_snapping,
      displayVectorFill: manager.display_vector_fill,
      isAutoUpdateDeviceExt: manager.autoUpdateDeviceExt,
      getImageFit: manager.image_fit,
      isParseDxfData: manager.isParseDxfPrecise,
      dxfParseData: manager.parseDxfData,
      preciseVectorPathSelection: manager.accurate_hit_area,
      isNeedCheckHotFix: manager.isNeedCheckHotFix,
      currentCheckSoftVersionInfo: manager.lastCheckUpdateResult,
    }),
  )
}

let store: ReturnType<typeof createStore> | undefined

/** The settings as other parts of the application read them. */
export const useSettingStore = () => (store ??= createStore())
