import { accessoriesOf, type Accessories, type Job, type Link } from '@lathmere/framework'
import { callsOf, throughFrames, type Axis, type MachineCalls } from './commands'
import type { Point } from './head'
import { buildOf, type Bz1, type Bz1Info } from './info'

/** A connected machine, as all parts of its driver know it. */
export interface Bz1Session {
  readonly machine: Bz1
  readonly link: Link
  readonly calls: MachineCalls
  /** The accessories of machines that know of them. */
  readonly accessories?: Accessories
  /** Ends, with the next alarm, whatever waits for the machine. */
  task: AbortController
  /**
   * Places to which the arrows have sent the head, and when it will be there: the user may tap faster than it moves.
   */
  readonly aims: Partial<Record<Axis, { place: number; until: number }>>
  /** The user has sent the head somewhere, and nobody has seen it at rest since. */
  isHeadUnderway: boolean
  /** The place of the head when the machine last told which light points at the material. */
  pointerReadAt?: Readonly<Point>
  /** The machine has got a frame or a job from this page, and wasn't idle again since. */
  hasProgram: boolean
  /** The frame that this page has sent, until it is over, and the place of the head from which it counts. */
  frame?: { readonly job: Job; readonly from: Readonly<Point> }
  /** The place of the head for which that frame was made anew. */
  frameRenewedAt?: Readonly<Point>
  /** Takes the head's place when the user marks a point with the machine's button; only while points are marked. */
  onMark?: (head: Point) => void
}

/** The build of the main board's firmware since which it knows accessories. */
const ACCESSORY_BUILD = 13
const knowsAccessories = (info: Bz1Info) => buildOf(info) >= ACCESSORY_BUILD

export const openSession = (machine: Bz1, link: Link): Bz1Session => ({
  machine,
  link,
  calls: callsOf(link),
  accessories: knowsAccessories(machine.info) ? accessoriesOf(machine, link, throughFrames(link)) : undefined,
  task: new AbortController(),
  aims: {},
  isHeadUnderway: false,
  hasProgram: false,
})

/** Begins a task of the machine's, and answers the signal by which an alarm ends it. */
export function beginTask(session: Bz1Session): AbortSignal {
  session.task = new AbortController()
  return session.task.signal
}
