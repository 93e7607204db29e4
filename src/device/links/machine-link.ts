import type { DeviceLink } from '@/extension-framework'
import type { DiscoveredDevice } from '../types'

export const DEVICE_LINK_EVENT = {
  CONNECTED: 'CONNECTED',
  CLOSED: 'CLOSED',
  ERROR: 'ERROR',
  RECEIVE: 'RECEIVE',
} as const

/** A link over the network or a cable. */
export interface MachineLink extends DeviceLink {
  connectIdentity: string
  readonly isOpen: boolean
  productData?: DiscoveredDevice
  setMsgCallback(callback: (message: string) => void): void
  /** Called once, when the link ends. */
  setDisconnectCallback(callback: () => void): void
  close(): void
  /** Ends the link without a word to its extension; silenced, it passes on nothing more either. */
  destroyWorker(silence?: boolean): void
}
