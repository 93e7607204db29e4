import { toFixedNumber } from '@lathmere/common'
import { forgetErrand, noteErrand, numberAfter, type Link } from '@lathmere/framework'
import type { MachineCalls } from './commands'
import { PROBE_OUT, probeAlarm, raiseAlarm } from './errors'
import type { Point } from './head'
import type { Bz1 } from './info'

/** The name of measuring in the browser's note. */
export const MEASURING = 'measuring'

/** What the head still sinks below the place at which the probe has touched the material (mm). */
const TOUCH_TO_FOCUS = 2
/** Speeds in mm/min. */
const FEED = 3600
const LIFTING_FEED = 600
/** The head rises all the way before the probe travels. */
const LIFT = `G0 Z-2 F${LIFTING_FEED}`
const SINK_BACK = `G0 Z0 F${LIFTING_FEED}`
/** Where along the bed the probe is put back, on machines that do not say it; some then tell a zero. */
const REST = 516
const TOUCH_LIMIT = 15_000

const travelTo = ({ x, y }: Readonly<Point>) => `G0 X${x.toFixed(3)} Y${y.toFixed(3)} F${FEED}`

/** The probe beside the head, which touches the material. */
export interface Probe {
  /** Where the head has to be for the probe to touch a place. */
  headOver(place: Readonly<Point>): Point
  /** What the probe touches while the head is there. */
  placeUnder(head: Readonly<Point>): Point
  drive(head: Readonly<Point>): Promise<void>
  begin(): Promise<void>
  /** How far the head has to sink until what lies under the probe is in focus. */
  distanceFrom(head: Readonly<Point>): Promise<number>
  /** Whatever went wrong, the probe is up again, and the head where it is wanted. */
  end(head: Readonly<Point>): Promise<void>
  /** Ends a measurement that nobody waits for any more. The user is asked about a probe that hangs out. */
  letGo(): Promise<void>
  /** Has the machine measure while a task runs. */
  during<T>(head: Readonly<Point>, task: () => Promise<T>): Promise<T>
}

export function probeOf(machine: Bz1, link: Link, calls: MachineCalls, start: () => AbortSignal): Probe {
  const { host } = machine
  /** The signal of the measurement, which ends with the next alarm. */
  let running: AbortSignal

  /** The machine says when it has nothing more to move, which may be between two lines. */
  async function move(...lines: string[]): Promise<void> {
    for (const line of lines) {
      const arrival = link.next('M22', running)
      arrival.catch(() => undefined)
      await calls.say({ text: `M110 X1 Y1 Z1\nG90\n${line}` })
      await arrival
    }
  }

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
    // A probe that hangs out must not be driven anywhere before the user has looked.
    if (!machine.info.canMeasure) return
    running = start()
    const { x, y } = machine.info.probeRest ?? { x: 0, y: 0 }
    await move(LIFT, travelTo({ x: x || REST, y }))
    await calls.say({ text: 'M311 R0' })
    await move(SINK_BACK, travelTo(head))
  }

  async function begin(): Promise<void> {
    running = start()
    machine.update({ canMeasure: true })
    noteErrand(machine, MEASURING)
    await calls.stop()
    await calls.measuring({ text: 'S1' })
  }

  async function end(head: Readonly<Point>): Promise<void> {
    try {
      await putBack(head)
    } finally {
      await leaveMode().catch((error) => host.log.error('the machine still measures', error))
    }
  }

  async function leaveMode(): Promise<void> {
    await calls.measuring({ text: 'S0' })
    if (!link.closed.aborted) forgetErrand(machine, MEASURING)
  }

  async function letGo(): Promise<void> {
    await leaveMode()
    const code = probeAlarm(await calls.probe())
    if (code === PROBE_OUT) raiseAlarm(machine, code)
  }

  return {
    begin,
    end,
    letGo,
    headOver: ({ x, y }) => ({ x: x - machine.info.probe.x, y: y - machine.info.probe.y }),
    placeUnder: ({ x, y }) => ({ x: x + machine.info.probe.x, y: y + machine.info.probe.y }),
    drive(head) {
      running = start()
      return move(travelTo(head))
    },
    async distanceFrom(head) {
      running.throwIfAborted()
      await move(LIFT, travelTo(head), SINK_BACK)
      return touch()
    },
    async during(head, task) {
      await begin()
      try {
        return await task()
      } finally {
        await end(head)
      }
    },
  }
}
