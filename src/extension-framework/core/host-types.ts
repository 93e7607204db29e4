import type { AppContext as ViewContext } from 'vue'
import type { WasmKitService } from '@/app/services/wasm-kit'
import type { AnyViewModel } from '@/app/view-model/view-model-store'
import type { MachineAddressInfo } from './types'

/**
 * What the application gives to its device extensions. An extension never imports the application: it gets these two
 * objects, and whatever they lack it must do without.
 */

type AnyFunction = (...args: any[]) => any

/** A tip dialog in the words of the extensions. */
export interface DialogOptions {
  name?: string
  haveIcon?: boolean
  iconName?: string
  title?: string
  content?: string
  hasCancel?: boolean
  closable?: boolean
  positiveText?: string
  negativeText?: string
  onPositiveClick?: AnyFunction
  onNegativeClick?: AnyFunction
  hasSupply?: boolean
  supplyTxt?: string
  onSupply?: AnyFunction
  onClose?: AnyFunction
  zIndex?: number
  [option: string]: unknown
}

export interface GlobalMessage {
  key: string
  /** Values for the text's places; keys among them are translated. */
  args?: Record<string, unknown>
  contentI18nKey?: string
  type?: 'info' | 'success' | 'warning' | 'error' | 'loading'
  options?: Record<string, unknown>
  render?: unknown
}

/** The application: texts, messages, dialogs, canvas, materials and units. */
export interface AppContext {
  readonly version: string
  readonly t: (key: string, values?: Record<string, unknown>) => string
  readonly formatMsg: (key: string, values?: Record<string, unknown>) => string
  readonly localLang: string
  readonly instanceId: string
  readonly info: Record<string, any>
  readonly router: any
  readonly appViewContext: ViewContext | null
  readonly dataSource: any
  readonly canvasId: string
  readonly layerOrder: string[]
  readonly isShowProcessingPanel: boolean
  readonly isFrameMode: boolean
  readonly utils: {
    getDomain(): any
    getLocalUToken(): string
    getLMRStorage(): string
    request: AnyFunction
    gtmDeviceException: AnyFunction
    getCacheUnit(): string
    getUnitData(unit: string): any
    getImportLayerCount?: AnyFunction
    storage(): {
      get<T = any>(key: string, fallback?: T): T
      set(key: string, value: unknown): void
      remove(key: string): void
    }
    updater: new (options: any) => any
    taskManager: any
    taskListManager: any
    processParamUtil: any
  }
  readonly dialog: Record<'error' | 'info' | 'success' | 'warning', (options: DialogOptions) => any>
  readonly toast: AnyFunction
  /** Millimetres in the unit that the user chose, and back. */
  transformNumber(value: number): number
  recoverNumber(value: number): number
  getUnit(): { current: string; scale: number; fractionDigits: number; step: number }
  showMessage(message: GlobalMessage): void
  destroyMessage(key: string, immediateClose?: boolean): void
  sensorsTrack(name: string, data?: Record<string, unknown>): void
  useSystemBack(handler: () => boolean, priority?: number): void
  /** The view model of the open page: all views of the page get the same one. */
  useViewModel<T extends AnyViewModel>(type: new () => T): T
  /** Whether the application or the model lacks a processing mode. */
  unSupportMode(mode?: string, extId?: string): boolean
  updateBackImg(image: unknown, forceShow?: boolean, instanceId?: string, ...rest: unknown[]): void
  openBrowser(address: string): void
  /** Everything else that single screens and models ask of the application. */
  readonly [member: string]: any
}

/** The machine's side of the application. */
export interface DeviceContext {
  readonly logger: Record<'debug' | 'log' | 'info' | 'warn' | 'error', (...args: unknown[]) => void>
  postMessageToMain(name: string, payload?: unknown): any
  readonly projectEventNames: Record<string, string>
  readonly messageEventNames: Record<string, string>
  readonly commonEventNames: Record<string, string>
  /** The algorithm kit. */
  readonly qcm: WasmKitService
  readonly appDataPath: string
  readonly fs: any
  readonly fileHelper: any
  readonly version: string
  readonly algorithmVersion?: string
  readonly deviceService: {
    closeConnect(connectIdentity: string): unknown
    addDevice?(record: Record<string, unknown>): unknown
    getUsedDevice?(instanceId: string): Record<string, unknown> | undefined
    [member: string]: any
  }
  uploadGcode(options: {
    url: string
    path: string
    headCode?: string
    tailCode?: string
    useFormData?: boolean
    onProgress?: (progress: number) => void
    onCancel?: (cancel: () => void) => void
  }): Promise<any>
  sliceImage: AnyFunction
  ignorePing?(isIgnored: boolean, ip: string): void
  postMessageToAllView?: (message: unknown) => void
  openNative?: {
    deviceWarning(isOn: boolean): unknown
    openWebInApp(address: string): Promise<unknown>
  }
}

export interface HostContexts {
  appContext: AppContext
  deviceContext: DeviceContext
}

/** A connection to a machine, made by the application and handed to its extension. */
export interface DeviceLink {
  readonly connectIdentity: string
  /** One function for each row of the model's call table. */
  apis: DeviceApis
  readonly info?: MachineAddressInfo
  close(): unknown
  [member: string]: any
}

export type DeviceApis = Record<string, (options?: any, ...rest: any[]) => Promise<any>>
