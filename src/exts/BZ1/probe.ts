import { toFixedNumber } from '@lathmere/common'
import { forgetErrand, noteErrand, numberAfter, Refused } from '@lathmere/framework'
import { ALARMS, PROBE_OUT, probeAlarm } from './alarms'
import type { Point } from './head'
import { notePointing, noteRest } from './head-moves'
import { beginTask, type Bz1Session } from './session'
import { STATE, NOT_MEASURING_LINE, untilState } from './state'
import { endErrand } from './stopping'

/** The name of measuring in the browser's note. */
export const MEASURING = 'measuring'

/** Distance by which the head still sinks below the place at which the probe has touched the material (mm). */
const TOUCH_TO_FOCUS = 2
/** Speeds along the bed, and up and down (mm/min). */
const TRAVEL_SPEED_MM_PER_MIN = 3600
const LIFTING_FEED = 600
/** The head rises all the way before the probe travels. */
const LIFT = `G0 Z-2 F${LIFTING_FEED}`
const SINK_BACK = `G0 Z0 F${LIFTING_FEED}`
/** Place along the bed where the probe is put back (mm), on machines that do not say it; some then tell a zero. */
const PROBE_REST_X = 516
/** Milliseconds within which the probe has touched the material. */
const TOUCH_LIMIT = 15_000

/** The report that the machine has nothing more to move. */
const ARRIVED = /^M22( |$)/

const travelTo = ({ x, y }: Readonly<Point>) => `G0 X${x.toFixed(3)} Y${y.toFixed(3)} F${TRAVEL_SPEED_MM_PER_MIN}`

/** The probe beside the head, which touches the material. */
export class Probe {
  /** The signal of what the machine does for it, which ends with the next alarm, and when measuring is over. */
  private running!: AbortSignal
  /**
   * There while this page measures. It is over when somebody stops the machine, or has it do something else: from then
   * on nothing drives the head, as the user may be at it.
   */
  private measuring?: AbortController

  constructor(private readonly session: Bz1Session) {}

  get isMeasuring(): boolean {
    return !!this.measuring
  }

  /** Place of the head at which the probe touches this one. */
  headOver({ x, y }: Readonly<Point>): Point {
    const { probe } = this.session.machine.info
    return { x: x - probe.x, y: y - probe.y }
  }

  /** Place that the probe touches while the head is at this one. */
  placeUnder({ x, y }: Readonly<Point>): Point {
    const { probe } = this.session.machine.info
    return { x: x + probe.x, y: y + probe.y }
  }

  /** Drives the head to a place, and ends when it has arrived. */
  drive(head: Readonly<Point>): Promise<void> {
    this.beginStep()
    return this.move(travelTo(head))
  }

  /** Has the machine measure while a task runs. */
  async during<T>(head: Readonly<Point>, task: () => Promise<T>): Promise<T> {
    try {
      await this.begin()
      return await task()
    } finally {
      await this.end(head)
    }
  }

  async begin(): Promise<void> {
    const { machine, calls } = this.session
    noteErrand(machine, MEASURING)
    notePointing(machine)
    const measuring = new AbortController()
    this.measuring = measuring
    this.beginStep()
    machine.update({ canMeasure: true })
    await calls.stop()
    this.running.throwIfAborted()
    await calls.measuring({ text: 'S1' })
    // Some may measure without a state for it.
    if (machine.info.state !== STATE.MEASURING) return
    untilState(this.session, NOT_MEASURING_LINE, measuring.signal).then(
      () => measuring.abort(new Error('the machine does not measure any more')),
      () => undefined,
    )
  }

  /** Ends measuring where the head stands, as the user wants it. */
  stop(): void {
    this.measuring?.abort(new Refused('stop'))
  }

  /** Measures how far the head has to sink until what lies under the probe is in focus. */
  async distanceFrom(head: Readonly<Point>): Promise<number> {
    this.running.throwIfAborted()
    await this.move(LIFT, travelTo(head), SINK_BACK)
    return this.touch()
  }

  /** Whatever went wrong, the probe is up again, and the head where it is wanted, unless measuring is over by then. */
  async end(head: Readonly<Point>): Promise<void> {
    try {
      if (!this.isOver) await this.putBack(head)
    } finally {
      await this.leaveMode().catch((error) => this.session.machine.app.log.error('the machine still measures', error))
    }
  }

  /** Ends a measurement that nobody waits for any more. The user is asked about a probe that hangs out. */
  async letGo(): Promise<void> {
    const { machine, calls } = this.session
    this.stop()
    await endErrand(this.session)
    const code = probeAlarm(await calls.probe())
    if (code === PROBE_OUT) machine.alarms.report(code, ALARMS)
    await noteRest(this.session)
  }

  /** The machine says when it has nothing more to move, which may be between two lines. */
  private async move(...lines: string[]): Promise<void> {
    const { link, calls } = this.session
    for (const line of lines) {
      this.running.throwIfAborted()
      const arrival = link.next(ARRIVED, this.running)
      arrival.catch(() => undefined)
      await calls.say({ text: `M110 X1 Y1 Z1\nG90\n${line}` })
      await arrival
    }
  }

  private async touch(): Promise<number> {
    const { link, calls } = this.session
    const reading = link.next(/^M313\b/, this.running, TOUCH_LIMIT)
    // The first answer only says that it has begun.
    const end = link.next(/^M311 S[1-9]/, this.running, TOUCH_LIMIT)
    end.catch(() => undefined)
    reading.catch(() => undefined)
    await calls.touch()
    const z = numberAfter('Z', await reading)
    await end
    if (z === undefined) throw new Error('the probe has measured nothing')
    return toFixedNumber(z + TOUCH_TO_FOCUS, 2)
  }

  private async putBack(head: Readonly<Point>): Promise<void> {
    const { machine, calls } = this.session
    // A probe that hangs out must not be driven anywhere before the user has looked.
    if (!machine.info.canMeasure) return
    this.beginStep()
    const { x, y } = machine.info.probeRest ?? { x: 0, y: 0 }
    await this.move(LIFT, travelTo({ x: x || PROBE_REST_X, y }))
    await calls.say({ text: 'M311 R0' })
    await this.move(SINK_BACK, travelTo(head))
  }

  private async leaveMode(): Promise<void> {
    const { machine, link, calls } = this.session
    const { isOver } = this
    // Nobody has to watch the machine any more.
    this.measuring?.abort()
    this.measuring = undefined
    // What has ended it has ended the machine's mode, too.
    await (isOver ? noteRest(this.session) : calls.measuring({ text: 'S0' }))
    if (!link.closed.aborted) forgetErrand(machine, MEASURING)
  }

  private get isOver(): boolean {
    return !this.measuring || this.measuring.signal.aborted
  }

  private beginStep(): void {
    const alarm = beginTask(this.session)
    this.running = this.measuring ? AbortSignal.any([alarm, this.measuring.signal]) : alarm
  }
}
