import type { Component } from 'vue'
import type { AppDialogs } from '@/app/services'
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

/** Dialogs that need more than the kit. */
export const appDialogs: Partial<AppDialogs> = {
  showConnectDeviceModal: once(() => import('@/device/screens/connect/ConnectDeviceModal.vue')),
  showSelectDeviceDialog: once(() => import('./SelectDeviceSheet.vue')),
}
