import { watch } from 'vue'
import { appLogger } from '../log/app-logger'
import { services } from '../services'
import { DeApi } from '../services/de-api'
import { WEB_VERSION } from './web-version'

/** Offers a newer page as soon as it is clear that no newer application is offered, and else looks for newer texts. */
export function watchPageUpdates(): void {
  watch(
    services.settingManager.isNeedCheckHotFix,
    async (isNeeded) => {
      if (!isNeeded) return
      try {
        const result = await services.appHotFixManager.checkUpdate(DeApi.version, WEB_VERSION)
        if (result) services.modal.showHotUpdateDialog?.()
        else if (result === null) await services.settingManager.updateLangeFile()
      } catch (error) {
        appLogger.warn('page update check failed:', String(error))
      }
    },
    { immediate: true },
  )
}
