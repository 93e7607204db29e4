import type { ProcessingMode, ProcessingType } from '@/common/enums'
import type { ProtocolEntry } from '@/common/protocol'
import type { DeviceExt } from './device-ext'

export interface MachineAddressInfo {
  ip?: string
  name?: string
  version?: string
  snCode?: string
}

/** A part of the bed, in millimetres. */
export interface ProcessingArea {
  key?: string
  width: number
  height: number
  baseHeight?: number
  angle?: number
  offsetX?: number
  offsetY?: number
  bgMaskSize?: unknown
  [field: string]: unknown
}

/** An alarm of a machine. */
export interface DeviceError {
  code: string
  /** Text key of the alarm; its title and content lie below it. */
  msg: string
  type?: string
  img?: string
  toMessageCenter?: boolean
  important?: boolean
  canBeIgnored?: boolean
  isShowHowToResolve?: boolean
  confirmLabelKey?: string
  cancelLabelKey?: string
  faqLabelKey?: string
  faqUrl?: string
  /** Takes the place of the usual report when the alarm comes. */
  receiveHandler?: (ext: DeviceExt, error: DeviceError) => void
  confirmAction?: () => void
}

export interface ProcessingModeItem {
  value: ProcessingMode
  label: string
  icon?: string
  [field: string]: unknown
}

export interface ProcessingTypeItem {
  value: ProcessingType
  label: string
  color: number | string
  fillColor?: number | string
  isFill?: boolean
  imageType: string
  modes: string[]
  /** Heads, by their watts, that are not offered this type. */
  ignorePower?: number[]
  [field: string]: unknown
}

export interface CanvasPluginEntry {
  update(options: { ext: DeviceExt; platform: string; isOpen: boolean }): void
  [member: string]: any
}

type ProtocolTable = ProtocolEntry[] | ((ext: DeviceExt) => ProtocolEntry[])
type ScreenTable = Record<string, any> | ((...args: any[]) => any)

/** All that is particular to a model, as data. */
export interface ExtensionConfig {
  id: string
  name: string
  version?: string
  cover?: string
  power?: number
  productID?: string
  extContentId?: string
  firmwareContentId?: string
  gcodeHooks?: Record<string, any>
  canUseSocket?: boolean
  cannotReconnect?: boolean
  deviceExceptions?: DeviceError[]
  protocols: { network?: ProtocolTable; serial?: ProtocolTable }
  processingArea: { base: ProcessingArea; data: ProcessingArea[] }
  process: {
    walkBorder?: Record<string, any>
    defaultWalkBorderParams?: Record<string, any>
    /** From the machine's own status words to shared states. */
    processingStateMap?: Record<string, string>
    rightSideBar?: Record<string, any>
    layerOrderRightSideBar?: Record<string, any>
    inProcessingHeader?: ScreenTable
    inProcessingContent?: ScreenTable
    uploadRightSiderBar?: ScreenTable
    preview?: { extendDirection?: Record<string, string> }
    timeConfig?: (mode: string, power: unknown) => unknown
    [setting: string]: any
  }
  supportUrls?: { guide?: string; faqUrl?: string; [link: string]: string | undefined }
  deviceMetaData?: { speed?: Record<string, SpeedLimit[]>; [table: string]: any }
  canvasPluginMap?: Record<string, CanvasPluginEntry>
  modeMsgTip?: Record<string, unknown>
  showCustomPositioningGuide?: boolean
  shouldCheckFirmware?: boolean
  showUndetectedPower?: boolean
  canSwitchPower?: boolean
  defaultPower?: number
  previewFilter?: Record<string, Record<string, boolean>>
  hasRotaryAttachmentCatch?: boolean
  [field: string]: any
}

export interface SpeedLimit {
  type: string
  power: number[]
  min: number
  max: number
  [marker: string]: unknown
}

/** What is known of a machine; merged on every write. */
export interface DeviceInfoRecord {
  cover?: string
  snCode?: string
  /** A list for heads with two light sources. */
  power?: number | number[]
  version?: string
  name?: string
  connectIdentity?: string
  extId?: string
  ip?: string
  instanceId?: string
  connected?: boolean
  wifiConnect?: boolean
  shouldTryConnect?: boolean
  currentStatus?: string
  isInProcessing?: boolean
  taskId?: string
  [field: string]: any
}
