import { connected, tellBusy, type Check } from '@lathmere/framework'
import type { Flatbed } from './info'

const free: Check<Flatbed> = {
  name: 'isFree',
  refuses: async ({ driver }) => !(await driver?.isFree()),
  explain: tellBusy,
}

/** The machine is there, and does nothing else. */
export const ready: readonly Check<Flatbed>[] = [connected, free]
