import {
  accessoriesOf,
  fieldsOf,
  PARTS_PORT,
  type Accessories,
  type Calls,
  type CallTable,
  type Link,
} from '@lathmere/framework'
import { connect as connectHw2 } from '../hw2-series/driver'
import type { Hw2Driver } from '../hw2-series/info'
import { FAULTS } from './alarms'
import type { Hw3 } from './info'

/** The calls that its predecessor lacks. */
const HTTP = {
  hasKey: { url: '/device/machineInfo', read: (reply: unknown) => fieldsOf(reply).usbKey === 'valid' },
  /** Takes `action`, "on" or "off". */
  lockLid: { url: '/peripheral/digital_lock', port: PARTS_PORT, method: 'post' },
  start: { url: '/processing/start' },
} satisfies CallTable

const OWN_SETTINGS = ['motionMinPowerCarve', 'motionMinPowerCutting', 'smokeFanSpeed']

/** A connected machine, as all parts of its driver know it. */
export interface Hw3Session {
  readonly machine: Hw3
  readonly calls: Calls<typeof HTTP>
  readonly accessories: Accessories
  /** The driver of its predecessor, which does all that is the same. */
  readonly common: Hw2Driver
  /** Ends the transfer of the last job. */
  upload?: AbortController
  /** Whether a batch that is burnt from here has the machine to itself: to others it is busy. */
  isReserved: boolean
  /** Whether the lid may still be locked: someone left during a batch. */
  mayBeLocked: boolean
}

export const openSession = (machine: Hw3, link: Link): Hw3Session => ({
  machine,
  calls: link.calls(HTTP),
  accessories: accessoriesOf(machine, link),
  common: connectHw2(machine, link, { faults: FAULTS, ownSettings: OWN_SETTINGS }),
  isReserved: false,
  mayBeLocked: false,
})
