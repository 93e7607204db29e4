/*
 * Carries out an extension's reactions to events of the machine and the application, and writes
 * the outcome into the extension's records. Connecting and disconnecting update the live flag, the
 * device record and the remembered machine. Activation, a new canvas and changed form values all
 * end in onDeviceModeChange, which sets the keep-alive message, the canvas plugins and the
 * reactive mode. Errors go either to the message center or to the alarm queue. The class holds no
 * state of its own.
 */
import { DEVICE_CANVAS_PLUGIN_TYPE, PlatForm, PROCESSING_EVENT, PROCESSING_MODE } from '@/common/enums'
import { formatTime } from '../util/time'
import { isLearningGuideRecent } from './learning-guide'
import type { DeviceExt } from './device-ext'
import type { DeviceError } from './types'

export interface ModeChangeOptions {
  /**
   * A changed canvas sets the keep-alive message even when hideKeepAliveToast is given.
   */
  isChangeCanvas?: boolean
  hideKeepAliveToast?: boolean
}

interface ModeData {
  mode: string
  rotaryAttachmentType?: string
}

/** A machine on its own hotspot has no way to the update server. */
const HOTSPOT_ADDRESS = '192.168.40.1'
const CURVED_MODES: string[] = [PROCESSING_MODE.CURVE_PROCESS, PROCESSING_MODE.LASER_CYLINDER_CURVED_SURFACE]

/** What happens when a machine comes, goes, complains or is chosen, and when the canvas or its mode changes. */
export class BaseEvents {
  constructor(protected readonly ext: DeviceExt) {}

  async onConnected(): Promise<void> {
    const { ext } = this
    // This deviceInfo is a snapshot: each assignment to ext.deviceInfo builds a new record, so the
    // values read below are those from before the connection was noted.
    const { config, deviceInfo, deviceContext } = ext
    ext.connected = true
    ext.appContext.correctTime?.(ext)
    deviceContext.postMessageToAllView?.({
      action: 'messageCenterTopicDevice',
      payload: { id: ext.id, productID: config.productID, snCode: deviceInfo.snCode },
    })
    ext.deviceInfo = { connected: true }
    ext.updateUsedDevice({
      guideUrl: config.supportUrls?.guide,
      productID: config.productID,
      extId: ext.id,
      name: deviceInfo.name,
      version: deviceInfo.version,
      connectIdentity: ext.device?.connectIdentity,
      power: deviceInfo.power,
      snCode: deviceInfo.snCode,
      type: ext.connectType,
    })
    // The time is stored only when the guide is really shown, so a skipped one does not put off
    // the next.
    if (isLearningGuideRecent()) return
    deviceContext.postMessageToMain('showLearningGuide')
    localStorage.setItem('lastWatchTime', String(Date.now()))
  }

  onDisconnect(reason: unknown = ''): void {
    const { ext } = this
    ext.connected = false
    ext.device = undefined
    // Merged into the record, so name and serial number outlive the connection and instanceId
    // stays the same.
    ext.deviceInfo = {
      instanceId: ext.instanceId,
      connected: false,
      wifiConnect: false,
      isInProcessing: false,
      currentStatus: PROCESSING_EVENT.DISCONNECT,
    }
    ext.firstStartProcess = true
    // Whoever has closed the connection himself needs no message.
    if (ext.isCurrent && ext.deviceInfo.shouldTryConnect !== false) ext.message.info('device.connect.connect_break')
    ext.logInfo('disconnected', ext.instanceId, reason)
  }

  onReceiveError(received: DeviceError): void {
    const { ext } = this
    const error = { toMessageCenter: false, important: false, ...received }
    // A handler of the error's own replaces only the exception report; the error still reaches the
    // message center or the queue below.
    if (received.receiveHandler) received.receiveHandler(ext, received)
    else ext.appContext.utils.gtmDeviceException({ ...error, snCode: ext.deviceInfo.snCode }, ext.deviceInfo)
    // On mobile the alarm dialog is used even for errors meant for the message center.
    if (error.toMessageCenter && !ext.isMobile) this.sendToMessageCenter(error)
    else ext.deviceErrorManager.insertDeviceError(error)
  }

  onActive(): void {
    const { ext } = this
    // The mode is the same on both sides; the call is made to bring plugins and reactive data in
    // line again.
    this.onDeviceModeChange(ext.processingMode, ext.processingMode, { hideKeepAliveToast: true })
    ext.updateUsedDevice({ updateTime: formatTime(new Date()), ...(ext.batchFill && { batchFillSupport: true }) })
    ext.updateTabInfo()
    ext.batchFill?.clear()
    ext.util.tellUndetectedPower()
    const mayCheck =
      ext.connected &&
      ext.config.shouldCheckFirmware !== false &&
      !ext.extInfo.showFirmwareUpdate &&
      ext.deviceInfo.connectIdentity !== HOTSPOT_ADDRESS
    // Not awaited, so a slow or failing update server does not hold up activation; a failure is
    // only logged.
    if (mayCheck) ext.checkFirmwareShouldUpdate().catch((error) => ext.logWarn('firmware', String(error)))
  }

  /** Only what machines have put onto the canvas leaves it: rulers and tools stay. */
  onInactivate(): void {
    this.ext.canvas?.unRegisterPluginByType(DEVICE_CANVAS_PLUGIN_TYPE)
  }

  onCanvasIdUpdate(change: { prevData: ModeData; nextData: ModeData; prevId: string; nextId: string }): void {
    this.ext.canvasId = change.nextId
    const isChangeCanvas = change.prevId !== change.nextId
    this.onDeviceModeChange(change.nextData?.mode, change.prevData?.mode, { isChangeCanvas, hideKeepAliveToast: true })
  }

  onDeviceValueChange({ nextData, prevData }: { nextData: ModeData; prevData: ModeData }, options?: ModeChangeOptions) {
    // Other fields of the form may change without any effect here.
    const isSame = nextData.mode === prevData.mode && nextData.rotaryAttachmentType === prevData.rotaryAttachmentType
    if (!isSame) this.onDeviceModeChange(nextData.mode, prevData.mode, options)
  }

  onDeviceModeChange(mode: string, _prevMode: string, options: ModeChangeOptions = {}): void {
    const { ext } = this
    const { canvasPluginMap = {}, modeMsgTip = {} } = ext.config
    // A mode without a tip sends an empty text, which replaces the tip of the mode before.
    if (options.isChangeCanvas || !options.hideKeepAliveToast) ext.setKeepAliveMsg(modeMsgTip[mode] ?? '')
    // Only plugins named like a key of PROCESSING_MODE are taken off; others in the map stay
    // registered.
    for (const name of Object.keys(canvasPluginMap))
      if (Object.hasOwn(PROCESSING_MODE, name) && ext.canvas?.hasPlugin?.(name)) ext.canvas.unRegisterPlugin(name)
    // Comes after the removal above, which would otherwise take off what this update has just put
    // on.
    canvasPluginMap[ext.processingMode]?.update({
      ext,
      platform: PlatForm.Mobile,
      isOpen: CURVED_MODES.includes(mode),
    })
    ext.updateReactiveData('processingMode', mode)
    this.showCustomPositioningGuide(mode)
  }

  /** Once for each machine. */
  showCustomPositioningGuide(mode: string): void {
    const { ext } = this
    if (!ext.config.showCustomPositioningGuide || mode !== PROCESSING_MODE.SCREEN_PRINT) return
    if (ext.deviceInfo.firstCustomPositioningGuide) return
    // updateUsedDevice leaves the record untouched where the host cannot remember machines, so the
    // flag is set here as well. Where it can, the flag comes back with the next connection.
    ext.deviceInfo = { firstCustomPositioningGuide: true }
    ext.updateUsedDevice({ firstCustomPositioningGuide: true })
  }

  private sendToMessageCenter(error: DeviceError): void {
    const { ext } = this
    ext.deviceContext.postMessageToMain('SendToMessageCenter', {
      uuid: ext.latestDeviceMessageId,
      category: 'device',
      title: ext.formatMsg(`${error.msg}.title`),
      content: ext.formatMsg(`${error.msg}.content`),
      isNotify: true,
      isModal: false,
    })
  }
}
