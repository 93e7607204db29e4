import type { Component } from 'vue'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { services, type AppDialogs } from '@/app/services'
import { mountDialog } from '@/kit'

/** Loaded with its first use, and shown once at a time. */
function once(load: () => Promise<{ default: Component }>): () => void {
  let isShown = false
  return () => {
    if (isShown) return
    isShown = true
    void load()
      .then(({ default: dialog }) => mountDialog(dialog, { onClose: () => (isShown = false) }))
      .catch(() => (isShown = false))
  }
}

const offerPageUpdate = once(() => import('./HotUpdateDialog.vue'))

/** Dialogs that need more than the kit. */
export const appDialogs: Partial<AppDialogs> = {
  showConnectDeviceModal: once(() => import('@/device/screens/connect/ConnectDeviceModal.vue')),
  showSelectDeviceDialog: once(() => import('./SelectDeviceSheet.vue')),
  showNewSoftDialog: once(() => import('./SoftUpdateDialog.vue')),
  showHotUpdateDialog() {
    const hotfixVersion = services.appHotFixManager.checkResult?.latestVersion ?? ''
    sensorsTrack('dialogShow', { name: 'hotfix', hotfixVersion })
    offerPageUpdate()
  },
}
