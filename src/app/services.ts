import type { LocalizationManager } from '@/l10n/localization-manager'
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
  /** The application's own dialogs. */
  modal: {
    showNewSoftDialog(): void
    showHotUpdateDialog(): void
  }
  deviceManager: {
    currentData?: { connected?: boolean; info?: { ip?: string; snCode?: string } }
  }
}

export type ServiceName = keyof AppServices

const factories = new Map<ServiceName, () => unknown>()
const instances = new Map<ServiceName, unknown>()

export function registerService<Name extends ServiceName>(name: Name, create: () => AppServices[Name]): void {
  factories.set(name, create)
}

export const hasService = (name: ServiceName): boolean => factories.has(name)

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
