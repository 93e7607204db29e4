/**
 * The application's managers, for code that may not import them. `start/services.ts` says which there are; each is
 * made when it is first used.
 */
export interface AppServices {}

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
  /** Asks for a distance by hand; after a failed measurement it first explains what can be done. */
  showManualDistanceModal(options: { failed?: boolean; onMeasure(): void; onClose(): void }): unknown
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
