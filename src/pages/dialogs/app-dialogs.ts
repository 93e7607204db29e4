import type { Component } from 'vue'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getCloudLinks } from '@/app/cloud/config'
import { openBrowser } from '@/app/open-browser'
import { services, type AppDialogs } from '@/app/services'
import { mountDialog, translate, type ToastHandle } from '@/kit'

type Load = () => Promise<{ default: Component }>
type Properties = Parameters<typeof mountDialog>[1]

/** Opens a dialog that is loaded with its first use, and shown once at a time. */
function openOnce(load: Load): (properties?: Properties) => void {
  let isShown = false
  return (properties = {}) => {
    if (isShown) return
    isShown = true
    const onClose = () => {
      isShown = false
      properties.onClose?.()
    }
    load().then(({ default: dialog }) => mountDialog(dialog, { ...properties, onClose }), onClose)
  }
}

const selectDevice = openOnce(() => import('./SelectDeviceSheet.vue'))
const hotUpdate = openOnce(() => import('./HotUpdateDialog.vue'))
const resetHome = openOnce(() => import('./ResetHomeDialog.vue'))
let betaNotice: ToastHandle | undefined

/** Dialogs that need more than the kit. */
export const appDialogs: Partial<AppDialogs> = {
  showConnectDeviceModal: openOnce(() => import('@/device/screens/connect/ConnectDeviceModal.vue')),
  showSelectDeviceDialog: (onChosen) => selectDevice({ onChosen }),
  showNewSoftDialog: openOnce(() => import('./SoftUpdateDialog.vue')),
  showHotUpdateDialog() {
    const hotfixVersion = services.appHotFixManager.checkResult?.latestVersion ?? ''
    sensorsTrack('dialogShow', { name: 'hotfix', hotfixVersion })
    hotUpdate()
  },
  showResetHomeModal() {
    sensorsTrack('dialogShow', { name: 'nl3Repost' })
    resetHome()
  },
  showCameraSecondCalibTip: openOnce(() => import('./CameraCalibrationTip.vue')),
  showManualDistanceModal: openOnce(() => import('./DistanceDialog.vue')),
  showImageTipModal: openOnce(() => import('./ToolPicturesDialog.vue')),

  showHasNewExtDialog(extId) {
    const deviceName = services.extManager.getTagNameById(extId) ?? extId
    const { extensionNotes } = getCloudLinks()
    services.modal.showTipModal({
      title: 'device.modal.tip',
      content: translate('device.common.ext_updated_tip', { deviceName }),
      confirmTxt: 'common.msg.ok',
      hasCancel: !!extensionNotes,
      cancelTxt: 'device.common.check_change_log',
      closeOnCancel: false,
      onCancel: () => openBrowser(extensionNotes),
    })
  },

  showBetaTextNotice() {
    const { helpCenter } = getCloudLinks()
    betaNotice?.close()
    betaNotice = services.modal.showToast({
      msg: 'canvas.message.text_version_not_match',
      icon: 'warning',
      type: 'html',
      linkTips: helpCenter && 'canvas.message.learn_more',
      openCb: () => void openBrowser(helpCenter),
      whiteBackground: true,
    })
  },
}
