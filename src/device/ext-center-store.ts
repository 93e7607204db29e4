import { defineStore } from 'pinia'
import { computed } from 'vue'
import { PROCESSING_MODE } from '@/common/enums'
import { ProductType } from '@/common/models'
import { appLogger } from '@/app/log/app-logger'
import { findService, services } from '@/app/services'
import type { DeviceExt, DeviceInfoRecord } from '@/extension-framework'
import { connectedHistory } from './discovery/connected-history'
import { connectLastDevice, loadLastDevice, waitingFirstLoadLastDevice } from './last-device'
import type { DeviceState, ExtUpdateWay } from './types'

const PHOTOGRAPHED_PLANE: readonly string[] = [ProductType.BZ1, ProductType.TK2, ProductType.TK3R]
const NEVER_PHOTOGRAPHED: readonly string[] = [PROCESSING_MODE.LASER_CYLINDER, PROCESSING_MODE.SCREEN_PRINT]

/** The current machine, as screens and extensions see and steer it. */
export const useExtCenterStore = defineStore('ext_center_module', () => {
  const { deviceManager, deviceService, extManager } = services

  /** For values that no reactive cell holds: they count as changed when one of the manager's counters moves. */
  const live = <T>(read: () => T) =>
    computed(() => {
      void deviceManager.dataChange.value
      void deviceManager.extChange.value
      void deviceManager.currentInstanceId
      return read()
    })

  const ext = live(() => deviceManager.ext)

  const getters = {
    ext,
    extId: live(() => deviceManager.extId),
    currentInstanceId: computed(() => deviceManager.currentInstanceId),
    connected: live(() => deviceManager.connected),
    hasConnected: live(() => deviceManager.hasConnected),
    extInfo: computed(() => deviceManager.extInfo),
    info: live(() => deviceManager.deviceInfo),
    deviceData: live(() => deviceManager.data),
    currentData: live(() => deviceManager.currentData),
    dataSource: live(() => deviceManager.dataSource),
    deviceConnectList: computed(() => deviceManager.deviceConnectList),
    extList: live(() => extManager.extList),
    isFrameMode: live(() => deviceManager.isFraming),
    isInProcessing: live(() => deviceManager.isProcessing),
    newDeviceError: live(() => ext.value?.deviceErrorManager.newDeviceError),
    isShowDeviceErrorModal: live(() => ext.value?.deviceErrorManager.isShowDeviceErrorModal.value ?? false),
    isShowWalkBorderTipModal: computed(() => deviceManager.walkBorderTipModalVisible.value),
    isShowAutoFocusRemainModal: computed(() => deviceManager.autoFocusRemainModalVisible.value),
    currentPower: live(() => deviceManager.currentPower),
  }

  /** The extension for a project of a model; it becomes the current one. */
  async function loadOpenProjectExtByExtId(extId?: string, power?: DeviceInfoRecord['power']) {
    const previous = deviceManager.ext
    const { ext: next, isCurrentExt } = await deviceManager.loadProjectExt(extId, power)
    if (!next || isCurrentExt || next === previous) return next
    try {
      await deviceManager.updateCurrentInstanceId(next, undefined, undefined, false, false)
      await deviceManager.checkCloseOneDeviceConnect(previous, next)
    } catch (error) {
      appLogger.error('extension of the project', extId, error)
    }
    return next
  }

  async function loadOpenProjectExtByInstanceId(instanceId: string) {
    const wanted = deviceManager.getExt(instanceId)
    if (!wanted) return undefined
    if (instanceId !== deviceManager.currentInstanceId) {
      await deviceManager
        .updateCurrentInstanceId(wanted, undefined, undefined, false, false)
        .catch((error) => appLogger.error('extension of the project', instanceId, error))
    } else if (!wanted.connected && !wanted.device?.isOpen) {
      deviceManager
        .reconnectDevice(instanceId)
        .catch((error) => appLogger.warn('machine of the project', instanceId, error))
    }
    return wanted
  }

  /** Fails, after the user was told why, when the machine is busy or not there. */
  async function checkDeviceIsIdle(): Promise<true> {
    // The checks of a firmware download are the ones wanted; the download itself must not begin.
    const passed = new Error('idle')
    try {
      if (!deviceManager.ext?.firmware) throw new Error('no machine')
      await deviceManager.ext.firmware.download(undefined, () => {
        throw passed
      })
      throw new Error('the download is not guarded')
    } catch (error) {
      if (error === passed) return true
      appLogger.warn('前置检测', error)
      throw error
    }
  }

  function isSupportCameraLocation(): boolean {
    const { extId = '' } = deviceManager
    const { currentMode: mode = '' } = findService('projectDataStore') ?? {}
    if (extId === ProductType.LX2) return !NEVER_PHOTOGRAPHED.includes(mode)
    return PHOTOGRAPHED_PLANE.includes(extId) && mode === PROCESSING_MODE.LASER_PLANE
  }

  return {
    ...getters,
    getExt: (instanceId: string) => deviceManager.getExt(instanceId),
    getProcessing: (instanceId = deviceManager.currentInstanceId) => deviceManager.getExt(instanceId)?.processing,
    loadOpenProjectExtByExtId,
    loadOpenProjectExtByInstanceId,
    clearConnectHistoryData: () => connectedHistory.clearData(),
    updateDeviceInfo: async () => deviceManager.ext?.initDeviceInfo(),
    hideWalkBorderTipModal: () => void (deviceManager.walkBorderTipModalVisible.value = false),
    isAutoUpdateDeviceExt: () => deviceManager.isAutoUpdateDeviceExt(),
    updateDeviceSettingInfo: (update: DeviceState) => deviceManager.updateCurrentData(update),
    uploadExt: (request: { extId: string; instanceId: string; createBy: ExtUpdateWay; callback?: () => void }) =>
      deviceManager.updateExt(request.extId, request.instanceId, request.createBy, request.callback),
    openLocalExt: (path: string) => deviceManager.openLocalExt(path),
    changeDevice: (instanceId: string) => deviceManager.changeDevice(instanceId),
    reconnectDevice: (instanceId: string) => deviceManager.reconnectDevice(instanceId),
    tryToConnectExt: (wanted: DeviceExt, reason: string) =>
      void deviceManager.tryToConnectExt(wanted, reason).catch((error) => appLogger.warn('not connected', error)),
    loadLastDevice,
    waitingFirstLoadLastDevice,
    connectLastDevice,
    getExtDeviceConnect: () => deviceManager.getExtDeviceConnect(),
    getSurpportExtIds: () => deviceManager.getSurpportExtIds(),
    closeConnect: () => deviceManager.closeConnect(deviceManager.currentInstanceId),
    checkDeviceIsIdle,
    closeConnectByIp: (ip: string) => deviceService.closeConnectByIp(ip),
    getConnectedProductId: () => deviceManager.getConnectedProductId(),
    isSupportCameraLocation,
    checkSingleConnect: () => deviceManager.checkSingleConnect(),
    initExtList: () => extManager.init(),
    cancelConnectExt: () => deviceManager.cancelConnectExt(),
  }
})

/** A model's short name, or its id. */
export const getTagNameById = (extId: string): string => services.extManager.getTagNameById(extId) ?? extId
