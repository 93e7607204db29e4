import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { installKit } from '@/kit'
import { startAnalytics } from '@/app/analytics/client'
import { setupErrorReporting } from '@/app/analytics/error-reporting'
import { setupPerformanceOverlay } from '@/app/analytics/performance-overlay'
import { replayStoredSensorEvents, sensorsTrack } from '@/app/analytics/sensors-track'
import { appLogger } from '@/app/log/app-logger'
import { openBrowser } from '@/app/open-browser'
import { pageStackPlugin } from '@/app/router/page-stack-plugin'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import AppRoot from './AppRoot.vue'
import { installHostCallbacks } from './host-callbacks'
import { registerServices } from './register-services'
import { router } from './router'

DeApi.openFile.parseOpenFilePath()
DeApi.openNative.hookLocalStorage()
registerServices()
installHostCallbacks()
startAnalytics(DeApi.version)
void replayStoredSensorEvents()
DeApi.nativeSensorsTrack = sensorsTrack

const translator = await services.localization.setup()
const app = createApp(AppRoot)
app.config.errorHandler = (error) => appLogger.error('unhandled', error)
app.use(createPinia())
app.use(pageStackPlugin, { router })
app.use(router)
setupErrorReporting(app)
setupPerformanceOverlay()
app.use(translator)
installKit(app, {
  translate: services.localization.t,
  language: () => services.localization.local,
  unit: () => services.settingManager.unit.value,
  track: sensorsTrack,
  openLink: (address) => void openBrowser(address),
  vibrate: () => void DeApi.openNative.generateImpactFeedback(),
})
app.mount('#app')
