import { gLinkGlobal, hostGlobals } from '../bridge/platform'
import { fileHelper, type UploadOptions } from '../files/file-helper'
import { AppService } from './app'
import { BluetoothService } from './bluetooth'
import { CustomMaterialService } from './custom-material'
import { DiscoveryService } from './discovery'
import { FontService } from './font'
import { ImageService } from './image'
import { LogService } from './log'
import { OpenFileService } from './open-file'
import { OpenNativeService } from './open-native'
import { PermissionService } from './permission'
import { PingService } from './ping'
import { SensorEventDatabaseService, SensorsTrackService } from './sensor-events'
import { SerialService } from './serial'
import { WasmKitService } from './wasm-kit'
import { WebSocketService } from './web-socket'
import { WifiService } from './wifi'

type MessageHook = (name: string, data?: unknown) => unknown

let messageHook: MessageHook | undefined

const app = new AppService()
const font = new FontService()
const image = new ImageService()
const openNative = new OpenNativeService()
const wasmKit = new WasmKitService()

const postMessageToMain = (name: string, data?: unknown): any => messageHook?.(name, data)

/** All that the native host can do, for the application and for device extensions. */
export const DeApi = {
  database: new SensorEventDatabaseService(),
  sensorsTrack: new SensorsTrackService(),
  discovery: new DiscoveryService(),
  fileHelper,
  fs: fileHelper,
  logger: new LogService(),
  openFile: new OpenFileService(),
  ping: new PingService(),
  image,
  font,
  openNative,
  wifi: new WifiService(),
  permission: new PermissionService(),
  app,
  customMeterial: new CustomMaterialService(),
  bluetooth: new BluetoothService(),
  wasmKit,
  webSocket: new WebSocketService(),
  serial: new SerialService(),

  /** The data root. */
  get appDataPath(): string {
    return fileHelper.root
  },
  get version(): string {
    return hostGlobals.appVersion || hostGlobals.LinkNative?.getAppVersion() || ''
  },

  fontList: (): string[] => [],
  imageOptimize: image.imageOptimize,
  getFontPaths: font.getFontPaths,
  getAppVersion: app.getAppVersion,
  getOsPlatform: app.getOsPlatform,
  appContentId: app.appContentId,
  updateAppVersion: app.updateAppVersion,
  mainWindowLoaded: openNative.mainWindowLoaded,
  finishInit: openNative.finishInit,
  getFetchFileHost: () => gLinkGlobal.gLinkFetchHost,
  sliceImage: wasmKit.sliceImage,

  uploadGcode(url: string, path: string, options: UploadOptions = {}): Promise<any> {
    const { headCode = '', tailCode = '', useFormData = false, onProgress, onCancel, contentType } = options
    return fileHelper.uploadGcode(url, headCode, tailCode, path, useFormData, onProgress, onCancel, contentType)
  },
  uploadGcodeNew(options: UploadOptions & { url: string; path: string }): Promise<any> {
    return DeApi.uploadGcode(options.url, options.path, { ...options, contentType: 'text/plain' })
  },

  postMessageToMain,
  setPostMessageToMainHook(hook: MessageHook): void {
    messageHook = hook
  },
  deviceService: { closeConnect: (data: unknown) => postMessageToMain('closeConnect', data) },

  /** Records an analytics event; the start of the application sets it. */
  nativeSensorsTrack: undefined as ((eventName: string, data: any) => void) | undefined,
}

export type DeApi = typeof DeApi

DeApi.sensorsTrack.track = (eventName, data) => DeApi.nativeSensorsTrack?.(eventName, data)
hostGlobals.DeApi = DeApi
hostGlobals.qcm = wasmKit
