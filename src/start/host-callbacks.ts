import { runSystemBack } from '@/kit/base/back-keys'
import { LMRActivityStateListener } from '@/app/activity'
import { hostGlobals } from '@/app/bridge/platform'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

/** What the native host calls by name. */
export function installHostCallbacks(): void {
  const refreshUser = () =>
    void services.userCenterManager.requestUserInfo().catch((reason: unknown) => appLogger.warn('user record', reason))
  hostGlobals.openApi = Object.assign(hostGlobals.openApi ?? {}, {
    onBackPressed: runSystemBack,
    onPause: LMRActivityStateListener.onPause,
    onDidActive() {
      refreshUser()
      LMRActivityStateListener.onActivity()
    },
    onWebTerminated: () => undefined,
    notifyRefreshUserInfo() {
      refreshUser()
      LMRActivityStateListener.refresh()
    },
    didCloseWebviewInApp: LMRActivityStateListener.didClosewebview,
  })
}
