import { runSystemBack } from '@/kit/base/back-keys'
import { LMRActivityStateListener } from '@/app/activity'
import { getDomain } from '@/app/cloud/domains'
import { hostGlobals } from '@/app/bridge/platform'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { isWorking } from '@/extension-framework/machine/machine'
import { DeApi } from '@/app/services/de-api'

const attemptTask = (name: string, task: () => unknown) =>
  void (async () => task())().catch((reason: unknown) => appLogger.warn(name, reason))

const refreshUser = () => attemptTask('user record', () => services.userCenterManager.requestUserInfo())

/** Installs the functions that the native host calls by name, also before the application is mounted. */
export function installHostCallbacks(): void {
  hostGlobals.openApi = Object.assign(hostGlobals.openApi ?? {}, {
    onBackPressed: runSystemBack,
    onPause() {
      attemptTask('save the project', () => services.projectStore.saveCurrent())
      LMRActivityStateListener.onPause()
      DeApi.openNative.needBackgroundTask(services.deviceManager.machines.some(isWorking))
    },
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
    /** Site on which materials can be chosen by `loadMaterial`. */
    materialSite: () => getDomain().domain.material,
    loadMaterial: (data: { payload?: any }) =>
      attemptTask('material from the web page', () => services.materialStore.webCommandSelectMaterial(data)),
  })
}
