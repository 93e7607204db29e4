import type { AppFontManager } from '@/canvas/scene/fonts/app-font-manager'
import type { DeviceManager } from '@/device/device-manager'
import type { DeviceService } from '@/device/discovery/device-service'
import type { ExtManager } from '@/device/ext-manager'
import type { ExtUpdates } from '@/device/ext-updates'
import type { GlobalMessageManager, ModalService } from '@/kit'
import type { LocalizationManager } from '@/l10n/localization-manager'
import type { DataSourceManage } from '@/processing/data-source/holder'
import type { ProjectDataStore } from '@/processing/data-source/project-data'
import type { useDataSource } from '@/processing/data-source/use-data-source'
import type { MaterialManager } from '@/processing/materials/material-manager'
import type { TaskListManager } from '@/processing/tasks/task-list-manager'
import type { TaskManager } from '@/processing/tasks/task-manager'
import type { CanvasManager } from '@/project/canvas-manager/canvas-manager'
import type { CloudTransfers } from '@/project/files/cloud-transfers'
import type { TempProjects } from '@/project/files/temp-projects'
import type { UserCenterManager } from './account/user-center-manager'
import type { SettingManager } from './settings/setting-manager'
import type { AppHotFixManager } from './updates/app-hot-fix-manager'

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

  projectStore: TempProjects
  cloudTransfers: CloudTransfers
  fonts: AppFontManager

  canvasStore: CanvasManager
  dataSourceManage: typeof DataSourceManage
  dataSourceStore: ReturnType<typeof useDataSource>
  projectDataStore: ProjectDataStore
  materialStore: MaterialManager
  taskManager: TaskManager
  taskListManager: TaskListManager
}

export interface AppDialogs {
  showBetaTextNotice(): void
  showHasNewExtDialog(extId: string): void
  /** Calls back when a machine model was chosen. */
  showSelectDeviceDialog(onChosen?: () => void): void
  showResetHomeModal(): void
  showNewSoftDialog(): void
  showHotUpdateDialog(): void
  showConnectDeviceModal(): void
  showCameraSecondCalibTip(options: { onClose(): void }): void
  showImageTipModal(options: { list: { img: string; desc: string }[] }): unknown
  /** After a failed measurement it first explains what can be done. */
  showManualDistanceModal(options: { failed?: boolean; onMeasure(): void; onClose(): void }): unknown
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
    // Vue asks this of all that a template names.
    if (name === '__v_isRef') return false
    const key = name as ServiceName
    const create = factories.get(key)
    if (!instances.has(key)) {
      if (!create) throw new Error(`No service is registered as ${key}`)
      instances.set(key, create())
    }
    return instances.get(key)
  },
})
