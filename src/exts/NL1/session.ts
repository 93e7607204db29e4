import type { Calls, Link } from '@lathmere/framework'
import type { FlatbedDriver } from '../flatbed/info'
import { OWN_HTTP } from './http-api'
import type { Nl1 } from './info'

/** A connected machine, as all parts of its driver know it. */
export interface Nl1Session {
  readonly machine: Nl1
  readonly link: Link
  readonly calls: Calls<typeof OWN_HTTP>
  /** Driver for all that the flatbeds have in common. */
  readonly flatbed: FlatbedDriver
  /** Program of the frame that is shown again and again, until it is ended. */
  frame?: string
  /** The newest round of the frame. What ends the frame must come after the machine has got it. */
  round?: { readonly isThere: Promise<unknown>; readonly ending: AbortController }
  /** Whether a round of the frame has begun. */
  isTracing: boolean
  isMeasuring: boolean
}

export const openSession = (machine: Nl1, link: Link, flatbed: FlatbedDriver): Nl1Session => ({
  machine,
  link,
  calls: link.calls(OWN_HTTP),
  flatbed,
  isTracing: false,
  isMeasuring: false,
})
