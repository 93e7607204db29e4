import { createRouter, createWebHashHistory, START_LOCATION } from 'vue-router'
import { hasConsent } from '@/app/consent'
import { appLogger } from '@/app/log/app-logger'
import { isFromBefore, PAGE_KEY } from '@/app/router/config'
import { DeApi } from '@/app/services/de-api'
import { routes } from './routes'

export const router = createRouter({ history: createWebHashHistory(), routes })

// The home page offers what was open before; an editor that starts by itself would put a new project in its place. At the
// start no machine is connected yet, whose page could be shown.
const NEVER_FIRST: unknown[] = [
  'editor',
  'device-setting',
  'configWifiByHotspot',
  'modifyHotspotPwd',
  'custom-material',
  'secondary-calibration',
]
router.beforeEach((to, from) => (from === START_LOCATION && NEVER_FIRST.includes(to.name) ? '/' : true))

// The same holds for who goes back to it from a page that lay over it and was loaded anew.
router.beforeEach((to) => (to.name === 'editor' && isFromBefore(to.query[PAGE_KEY]) ? '/' : true))

router.beforeEach((to) => {
  document.title = String(to.meta.title ?? 'Lathmere')
  // The home page's own key is in the address only when the user has been there.
  return to.fullPath !== '/main/home' || hasConsent() ? true : '/privacy'
})

router.afterEach(({ fullPath }) => {
  const logFailure = (task: Promise<unknown>) => void task.catch((reason) => appLogger.warn('status bar', reason))
  logFailure(DeApi.app.pagePathChange(fullPath))
  logFailure(DeApi.app.setStatusBar(fullPath.startsWith('/personal-setting') ? '#1fb53b' : '#1A1A1E', false))
})
