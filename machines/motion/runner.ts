import { type AxisState, axesBetween } from './axis-state'
import type { Fault, Interpreter, Motion, Run } from './interpreter'
import type { Marks } from './marks'
import type { Program } from './program'
import { RunMarker } from './run-marker'

export interface RunReport {
  /** Duration by the machine's own clock. */
  seconds: number
  /** Millimetres that were burnt, and all that the head travelled. */
  burnt: number
  travelled: number
}

interface RunnerEvents {
  /** The head has reached its origin. */
  onHome(): void
  onLight(power: number): void
  onEnd(report: RunReport): void
  onFault(fault: Fault): void
}

/** Longest time for which one turn keeps the event loop, and the pause before the next (ms). */
const LONGEST_TURN_MS = 8
const PAUSE_MS = 10

/** Moves the head along a program: time passes, the picture darkens. */
export class Runner {
  x: number
  y: number
  readonly report: RunReport = { seconds: 0, burnt: 0, travelled: 0 }
  private motion: Motion | null = null
  private next = 0
  /** Part of the current motion that is done, in seconds, and what it has marked if it is a run. */
  private spent = 0
  private marker: RunMarker | null = null
  private timer: NodeJS.Timeout | undefined
  private lastTurn = 0
  private state: 'running' | 'paused' | 'over' = 'running'
  /** After the last motion that was done. */
  private left: AxisState

  constructor(
    private readonly program: Program,
    private readonly interpreter: Interpreter,
    private readonly marks: Marks,
    /** Seconds of the machine in one real second; Infinity runs as fast as it can. */
    public timeFactor: number,
    private readonly events: RunnerEvents,
  ) {
    this.x = interpreter.x
    this.y = interpreter.y
    this.left = interpreter.axes
    this.lastTurn = performance.now()
    this.plan()
  }

  get progress(): number | undefined {
    return this.program.progress?.()
  }

  /** As they are now: the interpreter is ahead. */
  get axes(): AxisState {
    const { motion, marker, spent, left } = this
    if (motion?.kind === 'run') return marker ? axesOn(motion, marker.way) : motion.axes
    return motion?.kind === 'wait' ? axesBetween(motion.from, motion.to, spent / motion.duration) : left
  }

  pause() {
    if (this.state !== 'running') return
    this.state = 'paused'
    clearTimeout(this.timer)
  }

  resume() {
    if (this.state !== 'paused') return
    this.state = 'running'
    this.lastTurn = performance.now()
    this.plan()
  }

  stop() {
    if (this.state === 'over') return
    this.state = 'over'
    clearTimeout(this.timer)
    this.program.close?.()
  }

  private plan() {
    this.timer = setTimeout(() => this.turn(), this.timeFactor === Infinity ? 0 : PAUSE_MS)
  }

  private turn() {
    const now = performance.now()
    let budget = this.timeFactor === Infinity ? Infinity : ((now - this.lastTurn) / 1000) * this.timeFactor
    this.lastTurn = now
    for (let count = 0; budget > 0 && this.state === 'running'; count++) {
      if ((count & 63) === 63 && performance.now() - now > LONGEST_TURN_MS) break
      const motion = this.motion ?? this.take()
      if (!motion) break
      budget -= this.advance(motion, budget)
    }
    if (this.state === 'running') this.plan()
  }

  private take(): Motion | null {
    const { motions } = this.interpreter
    while (this.next >= motions.length) {
      motions.length = 0
      this.next = 0
      const text = this.program.read(this.interpreter.ended)
      if (text === null) {
        this.interpreter.finish()
        if (motions.length) break
        this.end()
        return null
      }
      if (text) this.interpreter.push(text)
      else {
        this.interpreter.flush()
        if (!motions.length) return null
      }
    }
    this.spent = 0
    this.marker = null
    const motion = motions[this.next]
    this.next++
    this.motion = motion
    if (motion.kind === 'run') this.standAt(motion)
    return motion
  }

  /** Answers the seconds that it took. */
  private advance(motion: Motion, budget: number): number {
    if (motion.kind === 'run') return this.advanceRun(motion, budget)
    if (motion.kind === 'fault') this.fail(motion.fault)
    else if (motion.kind === 'light') this.events.onLight(motion.power)
    else {
      const duration =
        motion.kind === 'wait' ? motion.duration : Math.hypot(motion.x - motion.toX, motion.y - motion.toY) / 160_000
      const step = Math.min(budget, duration - this.spent)
      this.spent += step
      this.report.seconds += step
      if (this.spent < duration) return step
      if (motion.kind === 'home') {
        this.standAt({ x: motion.toX, y: motion.toY })
        this.events.onHome()
      } else motion.mark?.(this.marks, 0, 1)
      this.left = motion.to
      this.motion = null
      return step
    }
    this.motion = null
    return 0
  }

  private advanceRun(run: Run, budget: number): number {
    if (run.fault && !this.marker) {
      this.fail(run.fault)
      return 0
    }
    const step = Math.min(budget, run.duration - this.spent)
    this.spent += step
    this.report.seconds += step
    const isDone = this.spent >= run.duration
    this.goTo(run, isDone ? run.length : (run.length * this.spent) / run.duration)
    if (!isDone) return step
    this.left = this.axes
    this.motion = null
    return step
  }

  private goTo(run: Run, target: number) {
    const marker = (this.marker ??= new RunMarker(run, this.marks))
    const { way, burnt } = marker
    marker.goTo(target)
    this.report.travelled += (target - way) / 1000
    this.report.burnt += marker.burnt - burnt
    this.x = run.x + run.directionX * target
    this.y = run.y + run.directionY * target
  }

  private fail(fault: Fault) {
    this.stop()
    this.events.onFault(fault)
  }

  private standAt({ x, y }: { x: number; y: number }) {
    this.x = x
    this.y = y
  }

  private end() {
    this.standAt(this.interpreter)
    this.left = this.interpreter.axes
    this.stop()
    this.events.onEnd(this.report)
  }
}

/** The axes when the head has gone so far along a run. */
function axesOn({ axes, turns = [] }: Run, way: number): AxisState {
  const turn = turns.findLast(({ start }) => start <= way)
  return turn ? axesBetween(turn.from, turn.to, (way - turn.start) / (turn.end - turn.start)) : axes
}
