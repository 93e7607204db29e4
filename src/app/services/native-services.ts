import { hostGlobals, iosHandler, isBrowser, gLinkGlobal } from '../bridge/platform'
import { TIMEOUT_MESSAGE, type BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'

/** Times in milliseconds. */
const SHORT = 5000
const USER = 3_600_000

export class AppService extends DFService {
  constructor() {
    super('qapp')
  }

  appContentId = () => this.request<string>('appContentId', [], SHORT)
  getOsPlatform = () => this.request<string>('getOsPlatform', [], SHORT)
  getOsVersion = () => this.request<number>('getOsVersion', [], SHORT)
  exit = () => this.request('exit', [], SHORT)
  getFetchFileHost = () => this.request<string>('getFetchFileHost', [], SHORT)
  reloadData = () => this.request('reloadData', [], SHORT)
  getAppFilePath = () => this.request<string>('getAppFilePath', [], SHORT)
  startLocalService = () => this.request('startLocalService', [], SHORT)
  updateAppVersion = (version: string) => this.request('updateAppVersion', [version], SHORT)
  pagePathChange = (path: string) => this.request('pagePathChange', [path], SHORT)
  /** The address from which the page can import a module that lies in the data folder. */
  url2InterceptorUrl = (url: string) => this.request<string>('url2InterceptorUrl', [url], SHORT)
  setStatusBar = (colour: string, flag?: boolean) => this.request('setStatusBar', [colour, flag], SHORT)
  getAppVersion = () => this.request<string>('getAppVersion', [], 2000)
  getAppBuildVersion = () => this.request<string>('getAppBuildVersion', [], 2000)
  openDebugPage = () => this.request('openDebugPage', [], 2000)
  /** The system's browser. */
  openBrowser = (url: string) => this.request('openBrowser', [url], 1000)
}

export class BluetoothService extends DFService {
  private onProgress: ((progress: number) => void) | undefined
  private onStatus: ((connected: boolean) => void) | undefined

  constructor() {
    super('qbluetooth')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    if (eventName === 'uploadFirmware') this.onProgress?.(data)
    else if (eventName === 'listenConnectStatus') this.onStatus?.(data)
  }

  startConnect = (timeout: number, deviceID: string, type: unknown, subType: unknown) =>
    this.request<boolean>('startConnect', [deviceID, type, subType], timeout)
  reconnect = (timeout: number, deviceID: string, type: unknown, subType: unknown) =>
    this.request<boolean>('reconnect', [deviceID, type, subType], timeout)
  sendCmdData = (bytes: Iterable<number>, timeout?: number) =>
    this.request<number[]>('sendCmdData', [Array.from(bytes)], timeout)
  isBootloader = (x: unknown, timeout?: number) => this.request<boolean>('isBootloader', [x], timeout)
  disconnect = (timeout?: number) => this.request('disconnect', [], timeout)
  /** -1 refused, 1 stop without a word, any other number granted. */
  isGrantedBluetoothPermission = () => this.request<number>('isGrantedBluetoothPermission', [])
  grantBluetoothPermission = () => this.request<boolean>('grantBluetoothPermission', [])
  isOpenBluetooth = () => this.request<boolean>('isOpenBluetooth', [])
  openBluetoothSettingsPage = () => void this.request('openBluetoothSettingsPage', [])
  cancelScan = (x: unknown) => this.request('cancelScan', [x])

  listenConnectStatus(callback: (connected: boolean) => void): void {
    this.onStatus = callback
    void this.request('listenConnectStatus', {})
  }

  async uploadFirmware(
    firmware: Iterable<number>,
    deviceID: string,
    type: unknown,
    subType: unknown,
    timeout: number,
    onProgress: (progress: number) => void,
  ): Promise<unknown> {
    this.onProgress = onProgress
    const params = [Array.from(firmware), deviceID, type, subType]
    const reply = await this.request('uploadFirmware', params, timeout)
    if (!reply) throw new Error('upload error')
    return reply
  }
}

/** The host's material store and its camera crop. */
export class CustomMaterialService extends DFService {
  constructor() {
    super('custom-material')
  }

  takePicture = () => this.request<string>('takePicture', [])
  cropImage = (path: string) => this.request<string>('cropImage', [path])
  getAllOfficeMaterialIdAndUpdateAt = (custom: unknown) =>
    this.request<string>('getAllOfficeMaterialIdAndUpdateAt', [custom])
  getMaterialByProductId = (productId: string, custom: unknown) =>
    this.request<string>('getMaterialByProductId', [productId, custom])
  getMaterialByMaterialId = (id: unknown) => this.request<string>('getMaterialByMaterialId', [id])
  addMaterial = (records: string) => this.request('addMaterial', [records])
  updateMaterial = (records: string) => this.request('updateMaterial', [records])
  deleteMaterial = (id: unknown) => this.request('deleteMaterial', [id])
  deleteAllMaterial = (x: unknown) => this.request('deleteAllMaterial', [x])
  updateUseTime = (x: unknown) => this.request('updateUseTime', [x])
}

export interface StoredSensorEvent {
  id: string
  eventName: string
  jsonData: string
}

/** Analytics events that wait for the internet. */
export class SensorEventDatabaseService extends DFService {
  constructor() {
    super('lmrDatabase')
  }

  getAllSensorEventInfo = () => this.request<StoredSensorEvent[]>('getAllSensorEventInfo', {}, SHORT)
  insertSensorEventInfo = (info: StoredSensorEvent) => this.request('insertSensorEventInfo', { info }, SHORT)
  deleteAllSensorEventInfo = () => this.request('deleteAllSensorEventInfo', {}, SHORT)
}

/** Files and data handed over from outside, until somebody takes them. */
export class OpenFileService extends DFService {
  private openFile: ((path: string, isNewProject: boolean) => void) | undefined
  private openData: ((data: unknown) => void) | undefined
  private pendingFile = ''
  private pendingData: unknown

  constructor() {
    super('open_file')
  }

  setOpenFileHandle(handler: (path: string, isNewProject: boolean) => void): void {
    this.openFile = handler
  }

  callOpenFileHandler({ filePath, newProject }: { filePath: string; newProject?: boolean }): void {
    if (!this.openFile) throw new Error('nobody opens files yet')
    this.openFile(filePath, newProject !== false)
  }

  setOpenDataHandle(handler: (data: unknown) => void): void {
    this.openData = handler
  }

  callOpenDataHandle(data: unknown): void {
    if (!this.openData) throw new Error('nobody opens data yet')
    this.openData(data)
  }

  getFile = () => this.pendingFile
  setFile = (path: string) => void (this.pendingFile = path)
  getOpenData = () => this.pendingData
  setOpenDataFromOutside = (data: unknown) => void (this.pendingData = data)
  parseOpenFilePath = () => this.setFile(new URLSearchParams(location.search).get('fileUrl') ?? '')
}

export class LogService extends DFService {
  constructor() {
    super('qlog')
  }

  size = () => this.request<number>('size', [], SHORT)
  path = () => this.request<string>('path', [], SHORT)
  switchLevel = (level: string) => this.tell('switchLevel', [level])
  clear = () => this.tell('clear', [])
  openLog = () => this.tell('openLog', [1])

  /** Only errors reach the log file. */
  emit(tag: string, level: string, ...args: unknown[]): void {
    if (level === 'error') this.tell('emitLog', [tag, level, args])
  }

  /** The host acts; nobody waits for its answer. */
  private tell(method: string, params: unknown[]): void {
    this.request(method, params, 0).catch((reason) => {
      if (reason !== TIMEOUT_MESSAGE) console.warn(reason)
    })
  }
}

/** Everything of the phone that belongs to no other service. */
export class OpenNativeService extends DFService {
  constructor() {
    super('qnative')
  }

  private act = (method: string, about: object = {}) =>
    iosHandler('openNativeAction')?.postMessage({ method, ...about })

  openSafari = (url: string) => this.act('openUrl', { url })
  shareFile = (url: string) => this.act('shareFile', { url })
  needBackgroundTask = (isNeed: boolean) => this.act('needBackgroundTask', { isNeed })
  deviceWarning = (isWarning: boolean) => this.act('deviceWarning', { isWarning })

  mainWindowLoaded = () => hostGlobals.LinkNative?.mainWindowLoaded() ?? this.act('mainWindowLoaded')
  finishInit = () => hostGlobals.LinkNative?.finishInit() ?? this.act('finishInit')
  checkIsAndroid = () => gLinkGlobal.gLinkIsAndroid

  print = (a?: unknown, b?: unknown, c?: unknown) => this.request('print', [a, b, c], 150_000)
  nativeSetItem = (key: string, value: string) => this.request('nativeSetItem', [{ [key]: value }], SHORT)
  nativeRemoveItem = (key: string) => this.request('nativeRemoveItem', [key], SHORT)
  nativeClear = () => this.request('nativeClear', [], SHORT)

  takePicture(...args: unknown[]): Promise<any> {
    return this.request('takePicture', withDefaults(args, 5, [[], '', 0, '', true, true, '', 0]), USER)
  }

  correctPicture(...args: unknown[]): Promise<string> {
    return this.request('correctPicture', withDefaults(args, 5, [[], '', '', 0]), USER)
  }

  startVideoRecordAndCorrect = (x: unknown) => this.request('startVideoRecordAndCorrect', [x], USER)
  deviceDidConnect = (x: unknown) => this.request('deviceDidConnect', [x], USER)
  copyToPasteboard = (x: unknown) => this.request('copyToPasteboard', [x], USER)
  pasteFromPasteboard = () => this.request<{ type: string; content: string }>('pasteFromPasteboard', [], USER)
  pasteboardHaveContent = () => this.request<boolean>('pasteboardHaveContent', [], 2000)
  updateLanguageType = (language: string) => this.request('updateLanguageType', [language], SHORT)
  isNetConnection = () => this.request<boolean>('isNetConnection', [], SHORT)
  openWebInApp = (url: string) => this.request('openWebInApp', [url], SHORT)
  isAllowReviews = () => this.request<boolean>('isAllowReviews', [], SHORT)
  showAppReviews = () => this.request('showAppReviews', [], SHORT)
  generateImpactFeedback = () => this.request('generateImpactFeedback', [], SHORT)
  importFileToCanvas = (x: unknown) => this.request('importFileToCanvas', [x], 86_400_000)

  /** An iPhone may wipe the page's storage; there the host keeps a copy that fills it again. */
  hookLocalStorage(): void {
    if (!iosHandler('LinkNative')) return
    const page = globalThis.localStorage
    let copy: Record<string, string> = hostGlobals.nativeStorageData ?? {}
    const report = (task: Promise<unknown>) => void task.catch((reason) => console.warn('storage copy', reason))
    const mirrored = {
      setItem: (key: string, value: string) => {
        page.setItem(key, value)
        copy[key] = value
        report(this.nativeSetItem(key, value))
      },
      getItem: (key: string) => {
        const value = page.getItem(key)
        if (value || copy[key] === undefined) return value
        page.setItem(key, copy[key])
        return copy[key]
      },
      removeItem: (key: string) => {
        page.removeItem(key)
        delete copy[key]
        report(this.nativeRemoveItem(key))
      },
      clear: () => {
        page.clear()
        copy = {}
        report(this.nativeClear())
      },
      key: (index: number) => page.key(index),
    }
    Object.defineProperty(globalThis, 'localStorage', { value: mirrored, configurable: true })
  }
}

const withDefaults = (args: unknown[], required: number, defaults: unknown[]): unknown[] =>
  Array.from({ length: required + defaults.length }, (_, i) => args[i] ?? defaults[i - required])

/** Watches whether a connected machine still answers. */
export class PingService extends DFService {
  private readonly callbacks = new Map<string, () => void>()

  constructor() {
    super('qping')
  }

  override processEvent({ data }: BridgeEvent): void {
    if (!isBrowser()) this.callbacks.get(data[0])?.()
  }

  /** Answers the function that ends the watch. */
  pingHeartCheck(
    key: string,
    onTimeout: () => void,
    { maxCount, timeout }: { maxCount: number; timeout: number },
  ): (key: string) => Promise<unknown> {
    this.callbacks.set(key, onTimeout)
    this.request('pingHeartCheck', [key, maxCount, timeout], SHORT).catch((reason) => console.warn(reason))
    return (stopped) => this.request('pingHeartStop', [stopped], 3000)
  }

  pingOnceCheck = (_a?: unknown, _b?: unknown) => true

  isIgnorePingResult(ignore: boolean, key: string): void {
    this.request('isIgnorePingResult', [ignore, key], SHORT).catch((reason) => console.warn(reason))
  }
}

export class PermissionService extends DFService {
  constructor() {
    super('qpermission')
  }

  private ask = (method: string) => () => this.request<boolean>(method, [], 600_000)

  isLocationOpen = this.ask('isLocationOpen')
  openLocationPage = this.ask('openLocationPage')
  isGrantedLocationPermission = this.ask('isGrantedLocationPermission')
  isAccuracyLocationOpen = this.ask('isAccuracyLocationOpen')
  grantLocationPermission = this.ask('grantLocationPermission')
  isGrantedInternetPermission = this.ask('isGrantedInternetPermission')
  grantInternetPermission = this.ask('grantInternetPermission')
  isGrantedCameraPermission = this.ask('isGrantedCameraPermission')
  grantCameraPermission = this.ask('grantCameraPermission')
  isGrantedPhotoPermission = this.ask('isGrantedPhotoPermission')
  grantPhotoPermission = this.ask('grantPhotoPermission')
  openAppPermissionPage = () => this.request('openAppPermissionPage', [], USER)
}

export interface HostSocketEvent {
  url: string
  eventName: 'onopen' | 'onclose' | 'onerror' | 'onmessage'
  code?: number
  reason?: string
  error?: unknown
  data?: string | number[]
}

/** Sockets that the host opens; one listener for each address. */
export class WebSocketService extends DFService {
  private readonly listeners = new Map<string, (event: BridgeEvent) => void>()

  constructor() {
    super('qwebsocket')
  }

  override processEvent(event: BridgeEvent): void {
    this.listeners.get(event.data?.url)?.(event)
  }

  createSocket = (url: string) => this.request('createSocket', [url], SHORT)
  close = (url: string, code?: number, reason?: string) => this.request('close', [url, code, reason], SHORT)
  send = (url: string, data: string | Uint8Array) =>
    this.request('send', [url, typeof data === 'string' ? data : Array.from(data)], SHORT)

  addEventListener = (url: string, listener: (event: BridgeEvent) => void) => void this.listeners.set(url, listener)
  removeEventListener = (url: string) => void this.listeners.delete(url)
}

export class WifiService extends DFService {
  constructor() {
    super('qwifi')
  }

  isWifiOpen = () => this.request<boolean>('isWifiOpen', [], SHORT)
  getWifiName = () => this.request<string>('getWifiName', [], SHORT)
  openWifiPage = () => this.request('openWifiPage', [], SHORT)
  checkInternetConnectReachable = () => this.request<boolean>('checkInternetConnectReachable', [], SHORT)
  isWifiTurnOn = () => this.request<boolean>('isWifiTurnOn', [], SHORT)
  /** -1 when it joined. */
  connectWifi = (ssid: string, password: string) => this.request<number>('connectWifi', [ssid, password], 30_000)
  /** JSON text. The host wants an empty text here, not a list. */
  getWifiList = () => this.request<string>('getWifiList', '', 10_000)
}

/** Analytics events that the host raises. */
export class SensorsTrackService extends DFService {
  track: ((eventName: string, data: any) => void) | undefined

  constructor() {
    super('lmrSensorsTrack')
  }

  override processEvent({ data }: BridgeEvent): void {
    this.track?.(data?.eventName, data?.data)
  }
}

export class FontService extends DFService {
  constructor() {
    super('qfont')
  }

  getFontPaths = () =>
    this.request<string[]>('getFontPaths', gLinkGlobal.gLinkIsAndroid ? [] : [gLinkGlobal.gLinkFetchHost], 15_000)
}

export class ImageService extends DFService {
  constructor() {
    super('qimage')
  }

  imageOptimize = (data: string) => this.request('imageOptimize', [data], 15_000)
}
