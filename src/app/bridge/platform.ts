/** Functions that the native host defines in the page before any of our scripts runs. */
interface LinkNative {
  postMessage(text: string): void
  getAPPHomePath(): string
  getAppVersion(): string
  /** Path at which the page's own files are served. */
  getAppMainPath(): string
  getDeviceBrand(): string
  mainWindowLoaded(): void
  finishInit(): void
}

interface MessageHandler {
  postMessage(message: unknown): void
}

interface HostGlobals {
  LinkNative?: LinkNative
  webkit?: { messageHandlers?: Record<string, MessageHandler | undefined> }
  openApi?: Record<string, (...args: any[]) => unknown>
  appDataPath?: string
  appVersion?: string
  nativeStorageData?: Record<string, string>
  /** Address of the host behind the debug bridge. */
  serverIp?: string
  BUILD_APP?: boolean
  BUILD_PHONE?: boolean
  DeApi?: unknown
  DE?: unknown
  qcm?: unknown
  appLogger?: unknown
}

export const hostGlobals = globalThis as unknown as HostGlobals

export const iosHandler = (name: string): MessageHandler | undefined => hostGlobals.webkit?.messageHandlers?.[name]

export const isBrowser = (): boolean => !hostGlobals.LinkNative && !iosHandler('LinkNative')

/** Phones of this maker have a help of their own. */
export const isSamsung = (): boolean => hostGlobals.LinkNative?.getDeviceBrand() === 'samsung'

export const gLinkGlobal = {
  get gLinkIsAndroid(): boolean {
    return !!hostGlobals.LinkNative
  },
  /** Beginning of the address of a local file that the page shows; its path follows. */
  get gLinkFetchHost(): string {
    return hostGlobals.LinkNative ? '' : 'lmrfetch://lmrfile'
  },
  isBrowser,
}
