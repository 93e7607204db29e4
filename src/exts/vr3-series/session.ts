import { onlyLatest } from '@lathmere/common'
import { accessoriesOf, type Accessories, type Calls, type Link } from '@lathmere/framework'
import { HeadWatch } from './head-watch'
import { HTTP } from './http-api'
import type { Vr3 } from './info'

/** A connected machine, as all parts of its driver know it. */
export interface Vr3Session {
  readonly machine: Vr3
  readonly link: Link
  readonly calls: Calls<typeof HTTP>
  readonly accessories: Accessories
  readonly head: HeadWatch
  /** The steps of a calibration of the light sources. Whatever ends it first ends the step that is under way. */
  readonly calibration: ReturnType<typeof onlyLatest>
  /** Number of states that the machine has reported by itself: the answer to an older question must not undo them. */
  reportedStates: number
}

export const openSession = (machine: Vr3, link: Link): Vr3Session => ({
  machine,
  link,
  calls: link.calls(HTTP),
  accessories: accessoriesOf(machine, link),
  head: new HeadWatch(link.closed),
  calibration: onlyLatest(),
  reportedStates: 0,
})
