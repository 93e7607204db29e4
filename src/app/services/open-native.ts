import { gLinkGlobal, hostGlobals, iosHandler } from '../bridge/platform'
import { SilentService } from '../bridge/service'
import { mirrorStorage } from './storage-mirror'
import { HOST_LIMIT_MS, USER_LIMIT_MS } from './time-limits'

export interface PhotoResult {
  imagePath: string
  /** The point of the bed that was measured. */
  x?: number
  y?: number
  materialId?: string
}

interface CalibrationVideoResult {
  /** 0 done, 1 given up, 2 to be started again. */
  code: number
  pointString?: string
  lensPosition?: number
  intrinsicPath?: string
}

/** Missing values at the end are filled in. */
const withDefaults = (args: unknown[], defaults: unknown[], count: number): unknown[] =>
  Array.from({ length: count }, (_, i) => (args[i] === undefined ? defaults[i - count + defaults.length] : args[i]))

/** Screens and small functions of the phone that belong to no other service. */
export class OpenNativeService extends SilentService {
  constructor() {
    super('qnative')
  }

  /** Calls what only an iPhone's host has, which never answers. */
  private act = (method: string, about: object = {}) =>
    iosHandler('openNativeAction')?.postMessage({ method, ...about })

  openSafari = (url: string) => this.act('openUrl', { url })
  shareFile = (url: string) => this.act('shareFile', { url })
  needBackgroundTask = (isNeed: boolean) => this.act('needBackgroundTask', { isNeed })
  deviceWarning = (isWarning: boolean) => this.act('deviceWarning', { isWarning })

  mainWindowLoaded = () =>
    hostGlobals.LinkNative ? hostGlobals.LinkNative.mainWindowLoaded() : this.act('mainWindowLoaded')
  finishInit = () => (hostGlobals.LinkNative ? hostGlobals.LinkNative.finishInit() : this.act('finishInit'))
  checkIsAndroid = () => gLinkGlobal.gLinkIsAndroid

  print = (a?: unknown, b?: unknown, c?: unknown) => this.request('print', [a, b, c], 150_000)
  nativeSetItem = (key: string, value: string) => this.request('nativeSetItem', [{ [key]: value }], HOST_LIMIT_MS)
  nativeRemoveItem = (key: string) => this.request('nativeRemoveItem', [key], HOST_LIMIT_MS)
  nativeClear = () => this.request('nativeClear', [], HOST_LIMIT_MS)

  /** Bed width and height, model, picture width and height; then points, serial number and what the model needs. */
  takePicture = (...args: unknown[]) =>
    this.request<PhotoResult>('takePicture', withDefaults(args, [[], '', 0, '', true, true, '', 0], 13), USER_LIMIT_MS)

  /** The last photo, corrected anew; empty when there is none. */
  correctPicture = (...args: unknown[]) =>
    this.request<string>('correctPicture', withDefaults(args, [[], '', '', 0], 9), USER_LIMIT_MS)

  startVideoRecordAndCorrect = (serial: string) =>
    this.request<CalibrationVideoResult>('startVideoRecordAndCorrect', [serial], USER_LIMIT_MS)
  deviceDidConnect = (isConnected: unknown) => this.request('deviceDidConnect', [isConnected], USER_LIMIT_MS)
  copyToPasteboard = (content: unknown) => this.request('copyToPasteboard', [content], USER_LIMIT_MS)
  pasteFromPasteboard = () => this.request<{ type: string; content?: string }>('pasteFromPasteboard', [], USER_LIMIT_MS)
  pasteboardHaveContent = () => this.request<boolean>('pasteboardHaveContent', [], 2000)
  updateLanguageType = (language: string) => this.request('updateLanguageType', [language], HOST_LIMIT_MS)
  isNetConnection = () => this.request<boolean>('isNetConnection', [], HOST_LIMIT_MS)
  /** The browser inside the application. */
  openWebInApp = (url: string) => this.request('openWebInApp', [url], HOST_LIMIT_MS)
  isAllowReviews = () => this.request<boolean>('isAllowReviews', [], HOST_LIMIT_MS)
  showAppReviews = () => this.request('showAppReviews', [], HOST_LIMIT_MS)
  generateImpactFeedback = () => this.request('generateImpactFeedback', [], HOST_LIMIT_MS)
  importFileToCanvas = (x: unknown) => this.request('importFileToCanvas', [x], 86_400_000)

  /** Must run before anything reads the storage. */
  hookLocalStorage = (): void => {
    if (!iosHandler('LinkNative')) return
    const mirrored = mirrorStorage(globalThis.localStorage, {
      stored: hostGlobals.nativeStorageData ?? {},
      set: (key, value) => this.tell('nativeSetItem', [{ [key]: value }], HOST_LIMIT_MS),
      remove: (key) => this.tell('nativeRemoveItem', [key], HOST_LIMIT_MS),
      clear: () => this.tell('nativeClear', [], HOST_LIMIT_MS),
    })
    Object.defineProperty(globalThis, 'localStorage', { value: mirrored, configurable: true })
  }
}
