import { Storage } from '../files/storage'

const KEY = 'firmwareRemind'
const REMIND_AFTER = 3 * 24 * 60 * 60 * 1000

interface FirmwareRemind {
  /** Id of the extension. */
  id: string
  version?: string
  time?: number
  [field: string]: unknown
}

/** New firmware about which the user wants to be reminded later, the latest answer first. */
export const FirmwareRemindList = {
  get devices(): FirmwareRemind[] {
    return Storage().get<FirmwareRemind[]>(KEY, [])
  },

  add(remind: FirmwareRemind): void {
    const others = this.devices.filter(({ id }) => id !== remind.id)
    Storage().set(KEY, [{ ...remind, time: Date.now() }, ...others])
  },

  /** Whether the user's answer still stands. */
  has({ id }: { id?: string }): boolean {
    const found = this.devices.find((device) => device.id === id)
    return !!found && Date.now() - (found.time ?? 0) <= REMIND_AFTER
  },
}
