import type { deviceCard, MachineInfo } from '@/extension-framework'

/** A machine model, as the table beside the extension packages names it. */
export interface ExtensionEntry {
  name: string
  /** Also the name of the package's folder. */
  extId: string
  /** The model's number within its firmware versions. */
  versionId: string
  workspaceId: string
  tagName: string
  alias?: string[]
}

/** Data of an extension for connecting its model before any machine is there. Older packages may lack some of it. */
export interface DeviceConfigCard extends Partial<ReturnType<typeof deviceCard>> {
  extId?: string
}

export interface DiscoveredDevice extends ExtensionEntry {
  /** Address or path of the port. */
  id: string
  ip?: string
  port?: string
  connectIdentity?: string
  /** Id of the model's extension. */
  product: string
  type: string
  version: string
  mac?: string | number
  snCode?: string
}

/** A machine that was connected once. */
export interface UsedDeviceRecord {
  /** "<extId>:<snCode>", or only the model while no machine was met. */
  instanceId: string
  extId?: string
  snCode?: string
  power?: MachineInfo['power']
  name?: string
  version?: string
  connectIdentity?: string
  type?: string
  /** Local time as "yyyy_MM_dd_HH_mm_ss". */
  updateTime?: string
  /** The next start brings it back, as it may raise an alarm. */
  isAtWork?: boolean
  confirmFirmwareRemindLaterTime?: number
  productID?: string
  guideUrl?: string
}

export type UsedDevices = Record<string, UsedDeviceRecord>

/** State of a machine, as screens tell it. */
export interface DeviceState extends Partial<MachineInfo> {
  extId?: string
  instanceId?: string
  cover?: string
  guideUrl?: string
  connected?: boolean
  isInProcessing?: boolean
}

export const EXT_UPDATE_WAY = { DRAG_DROP: 'DRAG_DROP', AUTO: 'AUTO', MANUAL: 'MANUAL' } as const
export type ExtUpdateWay = (typeof EXT_UPDATE_WAY)[keyof typeof EXT_UPDATE_WAY]
