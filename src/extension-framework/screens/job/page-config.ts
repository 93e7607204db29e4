import type { ProcessingMode } from '@/common/enums'
import type { DeviceExt } from '../../core/device-ext'
import type { DeviceInfoRecord } from '../../core/types'

/** An extension with whatever its model adds. */
export type AnyExt = DeviceExt & Record<string, any>

/** What the application hands to the phone's job page. Every value may be a ref, and follows its source. */
export interface PhoneProcessPageConfig {
  currentInstanceId: string
  deviceInfo: DeviceInfoRecord & { taskList?: unknown[][]; processTaskId?: number }
  multiProjectViewModel?: { uiState: { isLoading?: boolean } }
  unit?: unknown
  isDeviceErrorVisible?: boolean
  isErrorIgnore?: unknown
  connected: boolean
  isInProcessing?: boolean
  /** Picture of the model while it frames. */
  framingStart?: string | null
  /** Whether the local network may be used; the user has been told when not. */
  requestNetPermission(): Promise<boolean>
  isDeviceInDrain?: boolean
  gCodeRenderIsPlaying?: boolean
  gCodeRenderIsShowCurrent?: boolean
  TogglePlayEvent(): unknown
  PrepareReRenderEvent(): unknown
  fifToCenterEvent(): unknown
  UpdateSpeedEvent?(speed: number): unknown
  hasLaserElement?: boolean
  uToken?: string
  requestLeanStatus?(): unknown
  isFinishLeanFourDevice?: boolean
  /** Of the small heads only, which can become too hot. */
  tempter?: number | null
  overTemperature?(): boolean
  /** Whether the preview is still being built. */
  renderLoading?: boolean
}

/** What the application hands to the pad's job page. */
export interface ProcessPageConfig {
  ext: AnyExt
  currentInstanceId: string
  deviceInfo: DeviceInfoRecord
  currentData: DeviceInfoRecord
  connected: boolean
  dataSource?: unknown
  isInProcessing?: boolean
  multiProjectLoading?: boolean
  /** The head drives back to its origin. */
  backToOrigin?: boolean
  unSupportMode(mode: ProcessingMode | string, modelId: string): boolean
  renderLoading?: boolean
  isPlaying?: boolean
  togglePlayEvent(): unknown
  fitToCenterEvent(): unknown
  updateSpeedEvent(speed: number): unknown
  restartProcessTaskEvent?(instanceId: string): unknown
  taskIdOfProcessStore?: string
  tempter?: number | null
  /** Asks whether the user has had the safety training; the answer is the next field. */
  requestLeanStatus?(): unknown
  isFinishLeanFourDevice?: boolean
}
