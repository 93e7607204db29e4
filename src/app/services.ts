import type { AppFontManager } from '@/canvas/scene/fonts/app-font-manager'
import type { DeviceManager } from '@/device/device-manager'
import type { DeviceService } from '@/device/discovery/device-service'
import type { ExtManager } from '@/device/ext-manager'
import type { ExtUpdates } from '@/device/ext-updates'
import type { GlobalMessageManager, ModalService } from '@/kit'
import type { LocalizationManager } from '@/l10n/localization-manager'
import type { UserCenterManager } from './account/user-center-manager'
import type { SettingManager } from './settings/setting-manager'
import type { AppHotFixManager } from './updates/app-hot-fix-manager'
import type { FirmwareUpdateChecker } from './updates/firmware-update-checker'

/**
 * The application's managers, for code that may not import them. `start/` registers a factory for each; the first use
 * makes the one instance.
 */
export interface AppServices {
  localization: LocalizationManager
  settingManager: SettingManager
  userCenterManager: UserCenterManager
  appHotFixManager: AppHotFixManager
  /** The application's dialogs and toasts; the optional ones come with their screens. */
  modal: ModalService & Partial<AppDialogs>
  messages: GlobalMessageManager

  deviceManager: DeviceManager
  deviceService: DeviceService
  extManager: ExtManager
  extUpdates: ExtUpdates

  firmwareUpdates: FirmwareUpdateChecker

  projectStore: OpenProjects
  fonts: AppFontManager

  // The canvas and the processing data register these; the device side does without the ones that are missing.
  canvasStore: any
  dataSourceManage: any
  dataSourceStore: any
  projectDataStore: any
  materialStore: any
  processStore: any
  taskManager: any
  taskListManager: any
  processParamUtil: any
}

/** What the shell wants of the open projects. */
export interface OpenProjects {
  readonly currentTempLmr?: { tempFileId: string; extInstanceId?: string; name?: string }
  /** Where the next project comes from, for analytics. */
  openSource?: string
  isLoadingProject(): boolean
  isNewProject(): boolean
  isShowPopToast(): boolean
  isShowingReopenConfirm(): boolean
  getCurrentTempLmrFileId(): string
  getCurrentLmrFileId(): string
  getCurrentProjectFileName(): string
  saveCurrentTempLmrIfEnable(): Promise<unknown>
  renameCurrentTempLmr(name: string): Promise<unknown>
  SaveCurrentLmrThenDeleteAll(): Promise<unknown>
  openMultiProjectFromFile(path: string): Promise<unknown>
  cancelOpenCloudProject(): void
  cancelAllDownloadAndUploadTask(): void
}

export interface AppDialogs {
  showHasNewExtDialog(extId: string): void
  showSelectDeviceDialog(): void
  showNewFirmwareDialog(firmware: object): void
  showResetHomeModal(): void
  showNewSoftDialog(): void
  showHotUpdateDialog(): void
  showConnectDeviceModal(): void
  showCameraSecondCalibTip(options: { onClose(): void }): void
  showImageTipModal(options: object): unknown
  showManualDistanceModal(): unknown
}

export type ServiceName = keyof AppServices

const factories = new Map<ServiceName, () => unknown>()
const instances = new Map<ServiceName, unknown>()

export function registerService<Name extends ServiceName>(name: Name, create: () => AppServices[Name]): void {
  factories.set(name, create)
}

export const hasService = (name: ServiceName): boolean => factories.has(name)

/** For what need not be there. */
export const findService = <Name extends ServiceName>(name: Name): AppServices[Name] | undefined =>
  hasService(name) ? services[name] : undefined

export const services = new Proxy({} as AppServices, {
  get(_target, name) {
    const key = name as ServiceName
    const create = factories.get(key)
    if (!instances.has(key)) {
      if (!create) throw new Error(`No service is registered as ${key}`)
      instances.set(key, create())
    }
    return instances.get(key)
  },
})
