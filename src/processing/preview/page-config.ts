import { computed, type Ref } from 'vue'
import { PROCESSING_EVENT } from '@/common/enums'
import { NativeApi } from '@/app/services/native-api'
import { DeApi } from '@/app/services/de-api'
import { services } from '@/app/services'
import type { AnyExt, PhoneProcessPageConfig, ProcessPageConfig } from '@/extension-framework'
import * as events from './preview-events'
import type { PreviewViewModel } from './preview-view-model'
import { isTrainingFinished, updateTrainingStatus } from './safety-training'

/** Values follow their source; the job pages read them as if they were plain ones. */
type Live<T> = { [Key in keyof T]: T[Key] | Ref<T[Key]> }
type PageConfig = PhoneProcessPageConfig & ProcessPageConfig

/** Only these heads, by their watts, can become too hot to start. */
const LOW_POWER_HEADS = [2, 3]

async function requestNetPermission(): Promise<boolean> {
  const isGranted = await NativeApi.requestNetPermission()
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

/** What the job pages of the machine models, phone and pad, learn from the application. */
export function createPageConfig(ext: AnyExt, preview: PreviewViewModel): Live<PageConfig> {
  const { extCenter, deviceManager, processStore, userCenterManager, settingManager, taskListManager } = services
  const send = (event: object) => preview.sendEvent(event)
  const isProjectLoading = () => services.projectStore.flags.isLoadingLmr
  const status = computed(() => processStore.getCurrentProcessStatus(extCenter.currentInstanceId))
  const deviceInfo = computed(() => extCenter.currentData as PageConfig['deviceInfo'])
  const updateSpeed = (speed: number) => send(new events.UpdateSpeedEvent(speed))
  const togglePlay = () => send(new events.TogglePlayEvent())
  const fitToCenter = () => send(new events.FitToCenterEvent())
  const tempter = computed(() => {
    const { power, tempter = null } = deviceInfo.value
    return [power].flat().some((watts) => LOW_POWER_HEADS.includes(Number(watts))) ? tempter : null
  })

  return {
    ext,
    deviceInfo,
    currentData: deviceInfo,
    currentInstanceId: computed(() => extCenter.currentInstanceId),
    connected: computed(() => !!extCenter.connected),
    isInProcessing: computed(() => !!extCenter.isInProcessing),
    isDeviceErrorVisible: computed(() => extCenter.isShowDeviceErrorModal),
    isErrorIgnore: computed(() => extCenter.newDeviceError),
    isDeviceInDrain: computed(() => status.value === PROCESSING_EVENT.DRAIN),
    backToOrigin: computed(() => !!deviceInfo.value.backToOrigin),
    framingStart: ext.config.walkBorderReadyImg ?? null,
    multiProjectLoading: computed(isProjectLoading),
    multiProjectViewModel: computed(() => ({ uiState: { isLoading: isProjectLoading() } })),
    tempter,
    overTemperature: () => ext.config.process.showOverTemperature?.[String(deviceInfo.value.power)] ?? false,
    dataSource: computed(() => deviceManager.dataSource),
    unSupportMode: ext.appContext.unSupportMode,
    restartProcessTaskEvent: (instanceId) => processStore.getProcess(instanceId)?.restartProcess(),
    unit: computed(() => settingManager.unit.value),
    uToken: userCenterManager.uToken,
    requestLeanStatus: updateTrainingStatus,
    isFinishLeanFourDevice: isTrainingFinished,
    requestNetPermission,

    // No reactive cell holds these, so they are read anew each time.
    get taskIdOfProcessStore() {
      return processStore.getTaskId(extCenter.currentInstanceId)
    },
    get hasLaserElement() {
      const task = taskListManager.taskList.processingTasks.find(({ id }) => id === this.taskIdOfProcessStore)
      return task?.hasLaserElement ?? ext.hasLaserElement
    },

    renderLoading: computed(() => preview.uiState.renderLoading),
    isPlaying: computed(() => preview.uiState.isPlaying),
    gCodeRenderIsPlaying: computed(() => preview.uiState.isPlaying),
    gCodeRenderIsShowCurrent: computed(() => preview.uiState.isShowCurrent),
    TogglePlayEvent: togglePlay,
    togglePlayEvent: togglePlay,
    UpdateSpeedEvent: updateSpeed,
    updateSpeedEvent: updateSpeed,
    fifToCenterEvent: fitToCenter,
    fitToCenterEvent: fitToCenter,
    PrepareReRenderEvent: () => send(new events.PrepareReRenderEvent()),
  }
}
