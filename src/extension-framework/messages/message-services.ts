import type { AlarmQueue } from '@/kit'
import type { Machine } from '../machine/machine'

export interface KeepAliveRecord {
  content?: string
  /** 1 is shown by the application itself. */
  scene?: number
  link?: string
  linkText?: string
  uniqueId?: string
  [option: string]: unknown
}

/** Windows and messages of the framework; the application hands them in at start. */
export interface MessageServices {
  showAlarms(alarms: AlarmQueue): void
  /** Shows what the last check of the firmware found, or how far its installation is. */
  offerFirmware(machine: Machine): void
  showKeepAlive(record: KeepAliveRecord): void
  closeKeepAlive(): void
  /** Hides the notice, which belongs to the editor: it is there again when the user comes back. */
  hideKeepAlive(): void
  showLastKeepAlive(): void
}

export const messageServices: Partial<MessageServices> = {}

export function provideMessageServices(services: Partial<MessageServices>): void {
  Object.assign(messageServices, services)
}
