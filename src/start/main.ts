import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { installKit } from '@/kit'
import { startAnalytics } from '@/app/analytics/client'
import { setupErrorReporting } from '@/app/analytics/error-reporting'
import { setupPerformanceOverlay } from '@/app/analytics/performance-overlay'
import { replayStoredSensorEvents, sensorsTrack } from '@/app/analytics/sensors-track'
import { getCloudLinks } from '@/app/cloud/config'
import { sendFaultsTo } from '@/common/faults'
import { appLogger, keepErrorsWith } from '@/app/log/app-logger'
import { ErrorFile } from '@/app/log/error-file'
import { openBrowser } from '@/app/open-browser'
import { GlobalEventHandler } from '@/app/out-open/global-event-handler'
import { OutOpenManager } from '@/app/out-open/out-open-manager'
import { pageStackPlugin } from '@/app/router/page-stack-plugin'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { DEBUG_DISPLAY_DEVICE, readDebugData } from '@/app/settings/debug-settings'
import { openAllModes } from '@/extension-framework'
import AppRoot from './AppRoot.vue'
import { installHostCallbacks } from './host-callbacks'
import { endLostDrags } from './lost-drags'
import { reloadWhenOutdated } from './outdated-page'
import { registerServices } from './register-services'
import { router } from './router'

/** Messages that the screens concerned show themselves. */
const SCREEN_MESSAGES = ['device.status.taking_picture', 'device.status.editor_page', 'device.status.manual_picture']

/** The first page and what it asks for come before the many files of the fonts. */
const FONTS_DELAY = 2000

const readFonts = () => void services.fonts.initFont()

const errorFile = new ErrorFile((record) => DeApi.logger.emit('lmr-www', 'error', record))
keepErrorsWith(errorFile.write)
sendFaultsTo((text, ...details) => appLogger.error(text, ...details))

DeApi.openFile.parseOpenFilePath()
DeApi.openNative.hookLocalStorage()
registerServices()
installHostCallbacks()
reloadWhenOutdated()
endLostDrags()
startAnalytics(DeApi.version)
void replayStoredSensorEvents()
DeApi.nativeSensorsTrack = sensorsTrack
if (import.meta.env.DEV) void import('./console')
openAllModes(readDebugData().allModes === DEBUG_DISPLAY_DEVICE.REVEAL)

const [translator] = await Promise.all([services.localization.setup(), services.extManager.init()])
/** Pages that write: without fonts the texts of a test card would be missing. */
const WRITING_PAGES: unknown[] = ['editor', 'custom-material']
router.beforeResolve(({ name }) => {
  if (WRITING_PAGES.includes(name)) readFonts()
})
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
  helpAddress(path) {
    const { helpCenter } = getCloudLinks()
    return helpCenter && helpCenter.replace(/\/+$/, '') + path
  },
  vibrate: () => void DeApi.openNative.generateImpactFeedback(),
})
app.mount('#app')

void services.extManager.getExtDeviceConnect()
new OutOpenManager(new GlobalEventHandler(router)).init()
setTimeout(readFonts, FONTS_DELAY)
services.messages.addIgnoreGlobalShowKeys(...SCREEN_MESSAGES)
