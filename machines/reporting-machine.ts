import { pick } from 'es-toolkit'
import { type Activity, type Change, type MachineModel, type MachineState, SimulatedMachine } from './machine'
import type { Interpreter } from './motion/interpreter'
import type { Program } from './motion/program'

const WORDS: Record<Change, string> = {
  started: 'WORK_STARTED',
  resumed: 'WORK_STARTED',
  paused: 'WORK_PAUSED',
  finished: 'WORK_FINISHED',
  stopped: 'WORK_STOPED',
  failed: 'WORK_STOPED',
}

const STAGES: Partial<Record<MachineState, string>> = { ready: 'workReady', working: 'working', paused: 'workPause' }

/** An alarm as the machine lists it when it is asked. */
export interface AlarmRecord {
  module: string
  type: string
  info?: string
  level: string
}

/** A larger machine, which runs a system of its own: it tells what happens in records, and keeps settings by name. */
export abstract class ReportingMachine<Model extends MachineModel = MachineModel> extends SimulatedMachine<Model> {
  /** Settings that users and screens have stored on it. */
  readonly settings: Record<string, unknown> = { taskId: '' }
  readonly usage = { jobs: 0, seconds: 0, since: performance.now() }
  private arrive: ((isThere: boolean) => void) | undefined

  /** What it does, in the words of its status record. */
  abstract get status(): { mode: string; subMode: string }
  /** Watts, one number for each light source. */
  abstract get power(): number | number[]

  /** How far it is with a job; the empty text without one. */
  protected get workStage(): string {
    return STAGES[this.state] ?? ''
  }

  /** What is wrong right now, as it was reported. */
  get alarms(): readonly AlarmRecord[] {
    return []
  }

  /** The level of a report that is no warning. */
  protected get noteLevel() {
    return 'info'
  }

  /** Says what has happened, as its socket carries it. */
  report(module: string, type: string, info: unknown = '', level = this.noteLevel) {
    this.say(JSON.stringify({ level, module, type, info }))
  }

  /** Answers the settings of these names; one that it lacks has it refuse them all. */
  tellSettings(names: readonly string[]): Record<string, unknown> | false {
    const { settings } = this
    return names.every((name) => Object.hasOwn(settings, name)) && pick(settings, names)
  }

  /** A setting stays of its kind: a number is never replaced by a text. */
  keepSettings(values: Record<string, unknown>): boolean {
    const { settings } = this
    const isFit = Object.entries(values).every(
      ([name, value]) => Object.hasOwn(settings, name) && typeof value === typeof settings[name],
    )
    if (isFit) Object.assign(settings, values)
    return isFit
  }

  override storeJob(open: () => Program, taskId = ''): boolean {
    if (this.state === 'ready' || !super.storeJob(open)) return false
    this.settings.taskId = taskId
    this.report('STATUS_CONTROLLER', 'MODE_CHANGE', { mode: 'P_WORK', taskId })
    this.report('STATUS_CONTROLLER', 'WORK_PREPARED', 'working')
    return true
  }

  override stop() {
    const wasWaiting = this.state === 'ready'
    super.stop()
    if (wasWaiting) this.reportChange('stopped', 'job')
  }

  /** Drives the head along a line without a job; answers whether it has come to its end. */
  protected travel(line: string): Promise<boolean> {
    this.endTravel()
    if (this.state !== 'idle' || !this.runText(line, 'jog')) return Promise.resolve(false)
    return new Promise((resolve) => {
      this.arrive = resolve
    })
  }

  protected endTravel() {
    if (this.activity === 'jog') this.settle()
  }

  protected override finish(activity: Activity, program: Interpreter) {
    const { arrive } = this
    this.arrive = undefined
    if (activity === 'job') {
      this.usage.jobs++
      this.usage.seconds += this.seconds
    }
    super.finish(activity, program)
    arrive?.(true)
  }

  protected override createInterpreter(activity: Activity) {
    const program = super.createInterpreter(activity)
    if (activity === 'jog') program.axes = { ...program.axes, isRelative: false }
    return program
  }

  protected override settle() {
    const { activity, axisState } = this
    super.settle()
    // Ways that are no program change nothing in how the next one is read.
    if (activity === 'jog') this.axisState = { ...this.axisState, isRelative: axisState.isRelative }
    this.arrive?.(false)
    this.arrive = undefined
  }

  protected reportChange(change: Change, activity: Activity) {
    if (activity === 'jog') return
    this.report('STATUS_CONTROLLER', WORDS[change], activity === 'framing' ? activity : 'working')
  }
}
