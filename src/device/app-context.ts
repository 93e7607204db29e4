/*
 * Builds the object through which an extension reaches the application: units, messages, the
 * machine, canvas, materials and jobs. Its members mostly pass a call or a read on to a service or
 * store that is looked up at that moment, so one context keeps working while machine and project
 * change. Stores found by findService may be absent; then a member gives undefined, an empty
 * default or does nothing. The context itself keeps just the callback for canvas selections and
 * the flag of an open calibration tip.
 */
import { recoverNumber, transformNumber } from '@/common/units'
import { appManager } from '@/app/app-manager'
import { globalParams } from '@/app/global-params'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { openBrowser } from '@/app/open-browser'
import { findService, services } from '@/app/services'
import { DeApi } from '@/app/services/de-api'
import { useViewModel } from '@/app/view-model'
import { useMessage, useSystemBack } from '@/kit'
import type { AppContext, GlobalMessage } from '@/extension-framework'
import { unSupportMode } from '@/extension-framework/screens/parameters/mode-availability'
import type { Router } from 'vue-router'
import { contextUtils, extensionDialogs } from './context-utils'
import { useExtCenterStore } from './ext-center-store'

/**
 * A picture with the size it is to cover. A side that is left out is taken from the machine's
 * processing area.
 */
interface BackdropPicture {
  img: unknown
  targetWidth?: number
  targetHeight?: number
}

/** Hints at materials of one's own are shown until they were tapped. */
const isTipNew = (key: string) => localStorage.getItem(key) !== 'true'

/**
 * Tells a wrapped picture from a bare one by the key `img` alone, so a wrapper whose `img` is null
 * still counts as wrapped.
 */
const isPicture = (image: any): image is BackdropPicture => !!image && typeof image === 'object' && 'img' in image

/** Where the machine sees the picture that lies under the canvas. */
function backdropPlace({ targetWidth, targetHeight }: Partial<BackdropPicture>): object {
  const { ext } = services.deviceManager
  const mode = services.deviceManager.dataSource?.currentDeviceData?.mode
  // Without a machine or a mode there is no area to ask for; the canvas then gets the picture with
  // an empty placement.
  if (!ext || !mode) return {}
  const { angle, offsetX, offsetY, bgMaskSize } = ext.getCurrentArea(mode).current
  const { width, height } = ext.baseProcessingArea
  // Each side falls back by itself: a targetWidth of 600 without a height, on an area of 400 by
  // 300, gives 600 by 300.
  return { angle, offsetX, offsetY, bgMaskSize, width: targetWidth ?? width, height: targetHeight ?? height }
}

/** Extensions of other hosts find something to do here; on a phone there is nothing. */
const INERT = Object.fromEntries(
  [
    ...['resetProcessingState', 'selectCanvasAllElement', 'correctTime', 'changeProcessState', 'moveSelectElement'],
    ...['updateBuildParams', 'showNumberKeyboard', 'showMaterialAddModel'],
  ].map((name) => [name, () => undefined]),
)

/** The application as one extension sees it. */
export function createAppContext(version: string, router: Router): AppContext {
  // These are functions, not values, so that a store which appears or is replaced after the
  // context was built is still found.
  const canvas = () => findService('canvasStore')
  const data = () => findService('dataSourceStore')
  const materials = () => findService('materialStore')
  const project = () => findService('projectDataStore')
  const jobs = () => findService('processStore')
  // Taken off its object, so `t` is called without `this`; extensions get the same function as
  // `formatMsg`.
  const { t } = services.localization
  const unit = () => services.settingManager.getUnit()
  // There is room for one listener per context: registering another replaces the one before.
  let onSelected: ((data: unknown) => void) | undefined
  let isCalibrationTipOpen = false

  return {
    ...INERT,
    version,
    utils: contextUtils,
    dialog: extensionDialogs,
    t,
    formatMsg: t,
    router,
    getUnit: unit,
    sensorsTrack,
    useSystemBack,
    useViewModel,
    openBrowser,
    toast: (options: object) => services.modal.showToast(options),
    // The unit is asked for at each call, so a changed setting takes effect at once. With the inch
    // settings 25.4 gives 1: 25.4 × 0.0393700787 is just under 1 and is rounded to three digits.
    transformNumber: (value) => transformNumber(value, unit()),
    // Rounds the shown number first and then divides, without rounding the millimetres: 1.2345 in
    // becomes 1.235, which is about 31.369 mm.
    recoverNumber: (value) => recoverNumber(value, unit()),
    getDomain: contextUtils.getDomain,

    // The machine

    get localLang() {
      // The getters from here on read afresh at each access. Spreading or destructuring the
      // context would freeze the values of that moment.
      return services.localization.local
    },
    get instanceId() {
      return services.deviceManager.currentInstanceId
    },
    get info() {
      return services.deviceManager.deviceInfo
    },
    getConnectorInfo: () => services.deviceManager.deviceInfo,
    get isFrameMode() {
      return services.deviceManager.isFraming
    },
    get dataSource() {
      return services.deviceManager.dataSource
    },
    unSupportMode,
    updateDeviceInfo: () => useExtCenterStore().updateDeviceInfo(),
    isAutoUpdateDeviceExt: () => services.deviceManager.isAutoUpdateDeviceExt(),
    checkDeviceIsIdle: () => useExtCenterStore().checkDeviceIsIdle(),
    uploadExt: (request: any) => useExtCenterStore().uploadExt(request),
    updateDeviceSettingInfo: (update: object) => services.deviceManager.updateCurrentData(update),
    closeConnect: () => useExtCenterStore().closeConnect(),
    changeDevice: (id: string) => services.deviceManager.changeDevice(id),
    tryToConnectExt: (ext: any, reason: string) => useExtCenterStore().tryToConnectExt(ext, reason),
    checkShouldUpdate: (question: any) => services.extUpdates.checkShouldUpdate(question),

    // Messages and dialogs

    showMessage({ key, args = {}, contentI18nKey = '', type = 'info', options = {}, render }: GlobalMessage) {
      // Arguments are translated as well, so a caller may pass a text key as a value. Numbers
      // become text first, and where the translation comes out empty the raw value stays.
      const translated = Object.entries(args).map(([name, value]) => [name, t(String(value ?? '')) || value])
      const contentI18nArgs = Object.fromEntries(translated)
      const message = { key, type, contentI18nKey, contentI18nArgs, options, render }
      services.messages.showGlobalMessage(message as Parameters<typeof services.messages.showGlobalMessage>[0])
    },
    destroyMessage: (key, immediateClose) => services.messages.destroyMessage({ key, immediateClose }),
    useMessage: (key: string, handler: any) => useMessage(services.messages, key, handler),
    showImageTipModal: (options: any) => services.modal.showImageTipModal?.(options),
    showPreviewPathDialog: () => services.modal.showPreviewPathDialog(),
    showRemindDialog: (options: any) => services.modal.showRemindDialog(options),
    showManualDistanceModal: () => services.modal.showManualDistanceModal?.(),
    useGlobalParamStore: () => globalParams,
    showImageTextDialog: (options: any) => services.modal.showImageTextDialog(options),
    showConnectDeviceModal: () => services.modal.showConnectDeviceModal?.(),
    checkSoftwareUpdated: () => services.modal.showNewSoftDialog?.(),
    getCheckSoftVersionInfo: () => services.settingManager.lastCheckUpdateResult.value,
    get isShowCameraSecondCalibTip() {
      return isCalibrationTipOpen
    },
    showCameraSecondCalibTip() {
      // Checked before the flag is set: if there is no such dialog, nothing would ever call
      // onClose, and the flag would stay true for good.
      if (isCalibrationTipOpen || !services.modal.showCameraSecondCalibTip) return
      // Set before the dialog opens, so that an onClose that came during the call would still have
      // the last word.
      isCalibrationTipOpen = true
      services.modal.showCameraSecondCalibTip({ onClose: () => (isCalibrationTipOpen = false) })
    },
    get appViewContext() {
      return appManager.appContext
    },
    get isShowProcessingPanel() {
      return appManager.isShowProcessingPanel.value
    },
    set isShowProcessingPanel(isShown) {
      // Writes the application's own state, so every other context sees the change too.
      appManager.isShowProcessingPanel.value = isShown
    },

    // The project and its canvas

    get projectId() {
      return findService('projectStore')?.getCurrentLmrFileId()
    },
    get projectName() {
      return findService('projectStore')?.getCurrentProjectFileName()
    },
    updateBackImg(image: unknown, forceShow = false, instanceId?: string) {
      // A picture may arrive after the user has switched machines; one that names another machine
      // is dropped. Without an id it is taken as meant for the current one.
      if (instanceId && instanceId !== services.deviceManager.currentInstanceId) return
      const picture = isPicture(image) ? image : { img: image }
      // The placement comes from the current machine and its mode, not from the sender of the
      // picture.
      canvas()?.updateCanvasBackdrop(backdropPlace(picture), picture.img)
      // Only ever switches the backdrop on: with `forceShow` false a hidden one stays hidden.
      if (forceShow) canvas()?.switchBackgroundVisible(true)
    },
    updateBackVisible: (isVisible: boolean) => canvas()?.switchBackgroundVisible(isVisible),
    updateLocalImg({ instanceId, img, option }: { instanceId: string; img: unknown; option: any }) {
      // Here the id has to match; unlike in updateBackImg, leaving it out doesn't let the picture
      // through.
      if (instanceId === services.deviceManager.currentInstanceId) canvas()?.updateLocalImg(img, option)
    },
    // `void` keeps the assignment's value, the callback, from being returned.
    canvasSelectedChanged: (callback: (data: unknown) => void) => void (onSelected = callback),
    // Called from the application's side when the selection changes; before a callback is
    // registered it does nothing.
    onCanvasSelected: (selected: unknown) => onSelected?.(selected),
    get canvasSelectedData() {
      return canvas()?.getSelectedDisplay
    },
    get canvasId() {
      return canvas()?.canvasId ?? ''
    },
    get layerOrder() {
      // An empty list stands in for a missing canvas, so callers can loop without a check.
      return canvas()?.getLayerOrder() ?? []
    },
    get isBackgroundDisplay() {
      // True only if there is a picture and it is switched on; the double negation turns a missing
      // canvas into false.
      return !!canvas()?.hasBackgroundImage && !!canvas()?.backgroundVisible
    },
    selectSpecDisplays: (displays: any[]) => canvas()?.selectSpecDisplays(displays),

    // Processing data, materials and jobs

    checkProcess: () => jobs()?.checkProcess(services.deviceManager.currentInstanceId, false),
    destroyProcessEvent: (instanceId: string) => jobs()?.destroyProcessEvent(instanceId),
    exportGCodeFile: (instanceId: string, onDone: any) => jobs()?.exportGCodeFile(instanceId, onDone),
    get generateTotalTime() {
      // Text or null, as localStorage gives it: convert it before calculating. It is shared by all
      // contexts and outlasts a restart.
      return localStorage.getItem('process_estimated_time')
    },
    get deviceValues() {
      return data()?.deviceValues
    },
    get elementValues() {
      return data()?.elementValues
    },
    get updateSelectedElements() {
      // The store's member is handed over without being called. Read while there is no store, it
      // is undefined, so it should be read again at each use.
      return data()?.updateSelectedElements
    },
    get elementDataHandler() {
      return data()?.elementDataHandler
    },
    // Unlike elementDataHandler, this wrapper finds the store at each call, so an extension may
    // hold on to it from the start.
    deviceDataHandler: (key: string, value: unknown) => data()?.deviceDataHandler(key, value),
    get getMaterialList() {
      return materials()?.getMaterialList
    },
    get getOfficeMaterialList() {
      return materials()?.getOfficeMaterialList
    },
    get getCustomMaterialList() {
      return materials()?.getCustomMaterialList
    },
    get isCustomMaterialNewTips() {
      return isTipNew('isCustomMaterialNewTips')
    },
    // Must write exactly 'true', the text that isTipNew compares with; the hint then stays away in
    // later sessions too.
    clickCustomMaterialNewTips: () => localStorage.setItem('isCustomMaterialNewTips', 'true'),
    get isCustomMaterialAddTips() {
      return isTipNew('isCustomMaterialAddTips')
    },
    // Has a key of its own, so dismissing one hint leaves the other.
    clickCustomMaterialAddTips: () => localStorage.setItem('isCustomMaterialAddTips', 'true'),
    get isShowTakeGlobalPhotoTips() {
      return materials()?.isShowTakeGlobalPhotoTips
    },
    getLocalMaterial: () => materials()?.getLocalMaterial(),
    setLocalMaterial: (id: any) => materials()?.setLocalMaterial(id),
    sortLocalMaterial: (id: any, isCustom: any) => materials()?.sortLocalMaterial(id, isCustom),
    get currentMode() {
      return project()?.currentMode
    },
    getProcessingParamList: () => project()?.getProcessingParamList(),
    removeProcessingParam: (id: any) => project()?.removeProcessingParam(id),
    selectProcessingParam: (id: any) => project()?.selectProcessingParam(id),
    updateProcessParam: () => project()?.updateProcessParam(),
    saveProcessingParam: (preset: any) => project()?.saveProcessingParam(preset),
    requestPhotoPermission: () => DeApi.permission.grantPhotoPermission(),
  }
}
