import { toFixedNumber } from '@lathmere/common'
import { numberAfter, type Link } from '@lathmere/framework'
import type { MachineCalls } from './commands'
import type { Point } from './head'
import type { Bz1 } from './info'

/** What the head still sinks below the place at which the probe has touched the material (mm). */
const TOUCH_TO_FOCUS = 2
/** mm/min. */
const FEED = 3600
const LIFTING_FEED = 600
/** The head rises all the way before the probe is put back. */
const TOP = -2
/** Where the probe is put back on machines that do not say it. */
const REST: Readonly<Point> = { x: 516, y: 0 }
const TOUCH_LIMIT = 15_000

const place = ({ x, y }: Readonly<Point>) => `X${x.toFixed(3)} Y${y.toFixed(3)}`

/** The probe beside the head, which touches the material. Whatever goes wrong, it is up again afterwards. */
export function probeOf(machine: Bz1, link: Link, calls: MachineCalls, begin: () => AbortSignal) {
  const { host } = machine
  /** Ends with the next alarm. */
  let running: AbortSignal

  /** The machine says once that all moves are done. */
  async function move(...lines: string[]): Promise<void> {
    const arrival = link.next('M22', running)
    arrival.catch(() => undefined)
    for (const line of lines) await calls.say({ text: `M110 X1 Y1 Z1\nG90\n${line}` })
    await arrival
  }

  /** How far the head has to sink until what lies under the probe is in focus. */
  async function touch(): Promise<number> {
    const reading = link.next(/^M313\b/, running, TOUCH_LIMIT)
    // The first answer only says that it has begun.
    const end = link.next(/^M311 S[1-9]/, running, TOUCH_LIMIT)
    end.catch(() => undefined)
    reading.catch(() => undefined)
    await calls.touch()
    const z = numberAfter('Z', await reading)
    await end
    if (z === undefined) throw new Error('the probe has measured nothing')
    return toFixedNumber(z + TOUCH_TO_FOCUS, 2)
  }

  async function putBack(head: Readonly<Point>): Promise<void> {
    // One that hangs out must not be driven anywhere before the user has looked.
    if (!machine.info.canMeasure) return
    running = begin()
    await move(`G0 Z${TOP} F${LIFTING_FEED}`, `G0 ${place(machine.info.probeRest ?? REST)} F${FEED}`)
    await calls.say({ text: 'M311 R0' })
    await move(`G0 Z0\nG0 ${place(head)} F${FEED}`)
  }

  async function whileMeasuring<T>(task: () => Promise<T>): Promise<T> {
    running = begin()
    machine.update({ canMeasure: true })
    await calls.stop()
    await calls.measuring({ text: 'S1' })
    try {
      return await task()
    } finally {
      await calls.measuring({ text: 'S0' }).catch((error) => host.log.error('the machine still measures', error))
    }
  }

  return {
    /** Where the head has to be for the probe to touch a place. */
    headOver: ({ x, y }: Readonly<Point>): Point => ({ x: x - machine.info.probe.x, y: y - machine.info.probe.y }),

    /** Answers the distance of a place, and brings the head back to where it was. */
    async measure(head: Readonly<Point>): Promise<number> {
      const { place: before } = machine.info
      return whileMeasuring(async () => {
        try {
          await move(`G0 ${place(head)} F${FEED}`)
          return await touch()
        } finally {
          await putBack(before)
        }
      })
    },

    reset: () => whileMeasuring(() => putBack(machine.info.place)),
  }
}
