/*
 * Gathers what the job pages need into one object: computed values that follow the project store,
 * the preview's state and the training flag, and functions that act on them. Play and fit reach
 * the preview as events. The watch on the user token runs once at creation and again at each
 * change, so the training flag is read anew when the account changes.
 */
import { computed, watch, type Ref } from 'vue'
import { getDomain } from '@/app/cloud/domains'
import { services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { NativeApi } from '@/app/services/native-api'
import type { JobPageConfig } from '@/extension-framework'
import * as events from './preview-events'
import type { PreviewViewModel } from './preview-view-model'
import { isTrainingFinished, updateTrainingStatus } from './safety-training'

/** Values follow their source; the job pages read them as if they were plain ones. */
type Live<T> = { [Key in keyof T]: T[Key] | Ref<T[Key]> }

async function requestNetPermission(): Promise<boolean> {
  const isGranted = await NativeApi.requestNetPermission()
  // The dialog is not awaited: a refusal returns false at once, whatever the user then chooses.
  if (!isGranted)
    services.modal.showTipModal({
      title: 'mobile.common.local_network_title',
      content: 'mobile.common.local_network_tip',
      icon: 'msg_info',
      confirmTxt: 'mobile.common.go_to_setting',
      cancelTxt: 'mobile.common.cancel',
      onConfirm: () => DeApi.permission.openAppPermissionPage(),
    })
  return isGranted
}

/** What the job pages, phone and pad, learn from the application. */
export function createPageConfig(preview: PreviewViewModel): Live<JobPageConfig> {
  const { projectStore, userCenterManager } = services
  watch(userCenterManager.uToken, updateTrainingStatus, { immediate: true })
  return {
    isProjectLoading: computed(() => !!projectStore.flags.isLoading),
    isPreviewBuilt: computed(() => !preview.uiState.renderLoading),
    isPlaying: computed(() => preview.uiState.isPlaying),
    // Sent without the pause flag, so it switches between playing and paused.
    togglePlay: () => preview.sendEvent(new events.TogglePlayEvent()),
    fitPreview: () => preview.sendEvent(new events.FitToCenterEvent()),
    requestNetPermission,
    isTrainingOffered: computed(() => !isTrainingFinished.value),
    openTraining() {
      const address = getDomain().client.settings.getUrl('profile/training')
      if (address) void DeApi.openNative.openWebInApp(address)
    },
  }
}
