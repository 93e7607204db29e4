import { getCurrentUnitConfig, type UnitConfig } from '@/common/units'

/** Services of the application around the kit, handed in once at start. */
export interface KitServices {
  translate(key: string, values?: Record<string, unknown>): string
  /** Code of the interface language, for example "en-US". */
  language(): string
  unit(): UnitConfig
  track(event: string, details?: Record<string, unknown>): void
  /** Opens a web address outside the current screen. */
  openLink(address: string): void
  /** The web address of a page of the maker's help, such as "/doc/process-path"; empty where there is no help site. */
  helpAddress(path: string): string
  /** A short tap that the hand feels, on devices that have one. */
  vibrate(): void
}

export const kitServices: KitServices = {
  translate: (key) => key,
  language: () => navigator.language,
  unit: getCurrentUnitConfig,
  track: () => {},
  openLink: (address) => void window.open(address, '_blank', 'noopener'),
  helpAddress: () => '',
  vibrate: () => {},
}

export const provideKitServices = (services: Partial<KitServices>): void => void Object.assign(kitServices, services)

export const openLink = (address: string): void => kitServices.openLink(address)

/** The text of a message key; a text that is no key comes back unchanged, and no key gives an empty text. */
export const translate = (key?: string | null, values?: Record<string, unknown>): string =>
  key ? kitServices.translate(key, values) : ''
