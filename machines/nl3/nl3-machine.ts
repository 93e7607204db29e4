import { PROBE, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import type { Point } from '@/geometry/points'
import type { Activity, Change, MachineModel, MachineOptions } from '../machine'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { ReportingMachine } from '../reporting-machine'
import {
  ACTIVE_HEADS,
  type ActiveHead,
  BED,
  type Fitted,
  headFor,
  type Head,
  missingHead,
  type PassiveHead,
} from './carriage'
import { NL3_FAMILY } from './family'
import type { Task } from './package'
import { hasFloor, missingPart, type Part, type PartName, PARTS, type Parts } from './parts'

const MODEL: MachineModel = {
  version: '40.41.012',
  area: BED,
  limits: { vectorAcceleration: 2000, rasterAcceleration: 2000, stopAngle: 91 },
  family: NL3_FAMILY,
}

const SHEET = 3
/** Deeper cuts are made with the focus in the material; farther off the beam misses it (mm). */
const BLUR = 3.5
/** How far the axes drive below zero (mm). */
const REACH = -40
const FEED = 9600
/** For how long it shows that a job is done (ms). */
const SHOWN = 2000
const NOWHERE: Point = { x: 0, y: 0 }

/** A machine whose carriage holds a laser, an ink-jet head or a turned tool, and beside it a knife or a pen. */
export class Nl3Machine extends ReportingMachine {
  readonly hotspot: { name: string; password: string }
  active: ActiveHead = 'laser20'
  passive: PassiveHead = 'none'
  /** The lever that holds the active head. */
  isLocked = true
  penColour = '#28313b'
  /** Height of the material on the bed (mm). */
  thickness = SHEET
  readonly parts: Parts = {
    ...{ lid: true, key: true, board: true, riser: false, riserDoor: false },
    ...{ fan: true, purifier: true },
  }
  /** What a single program is for. */
  toolType: ToolType = TOOL_TYPE.LASER
  isMarking = false
  isHoming = false
  /** It was kept from finding its reference position. */
  hasLostHome = false
  private height = 0
  private tasks: Task[] = []
  private earlierSeconds = 0
  private doneAt = -Infinity
  /** Where the head in use works, from the place of the axes (mm). */
  private beside = NOWHERE
  private isBlurred = false

  constructor(options: MachineOptions) {
    super('NL3', MODEL, options)
    const name = `Quorvel_NL3_${this.serialNumber.replace(/\W/g, '').slice(-6)}`
    this.hotspot = { name, password: 'lathmere' }
    Object.assign(this.settings, {
      ...{ fillLightBrightness: 255, purifierTimeout: 10, EXTPurifierTimeout: 10, purifierSpeed: 100 },
      ...{ workingMode: '', flameLevelHLSelect: 3, purifierBlockAlarm: true, beepEnable: true },
      ...{ airassistCut: 100, airassistGrave: 0 },
    })
  }

  get head(): Head {
    return ACTIVE_HEADS[this.active]
  }

  get power() {
    return this.head.watts ?? 0
  }

  get status() {
    const subMode = this.activity === 'jog' ? '' : this.workStage
    const isShown = (performance.now() - this.doneAt) * this.timeFactor < SHOWN
    return { mode: subMode ? 'Work' : isShown ? 'P_WORK_DONE' : 'P_IDLE', subMode }
  }

  /** What the axes tell, in millimetres: there the red cross points. */
  get axes(): Point & { z: number } {
    const { x, y } = this.position
    return { x: x - this.beside.x, y: y - this.beside.y, z: this.height }
  }

  override get seconds() {
    return this.earlierSeconds + super.seconds
  }

  // What the links ask for

  /** Keeps programs that run one after the other. */
  storeTasks(tasks: Task[], taskId: string): boolean {
    this.endTravel()
    if (!this.hasHeadsFor(tasks) || !this.storeJob(tasks[0].open, taskId)) return false
    this.tasks = tasks
    return true
  }

  /** Shows at once where a job will lie. */
  frame(text: string): boolean {
    this.endTravel()
    if (this.state !== 'idle' || !this.parts.lid || !this.runText(text, 'framing')) return false
    this.report('STATUS_CONTROLLER', 'WORK_PREPARED')
    this.tell('started', 'framing')
    return true
  }

  /** Drives the head without a job; places that are left out stay. */
  async drive(place: { x?: number; y?: number; z?: number }, feed = FEED): Promise<boolean> {
    const { x, y } = this.axes
    const within = (value: number, end: number) => Math.min(Math.max(value, REACH), end - REACH).toFixed(3)
    const way = `G0 X${within(place.x ?? x, BED.width)} Y${within(place.y ?? y, BED.height)} F${feed}\n`
    if (!(await this.travel(way))) return false
    this.height = place.z ?? this.height
    return true
  }

  /** Looks for its reference position. */
  async findHome(): Promise<boolean> {
    if (this.isBusy && this.activity !== 'jog') return false
    if (this.breakHoming()) return false
    this.isHoming = true
    const isThere = await this.drive({ x: 0, y: 0, z: 0 })
    this.isHoming = false
    if (!isThere) return false
    this.hasLostHome = false
    this.report('STATUS_CONTROLLER', 'AXIS_HOME_FINISHED')
    return true
  }

  // What people do at the machine

  override pressStart() {
    if (this.isMarking) return this.markPlace()
    if (this.activity === 'jog') return
    if (this.state === 'ready' && !this.hasHeadsFor(this.tasks)) return
    if (this.state === 'working' || this.mayWork()) super.pressStart()
  }

  override moveHead(x: number, y: number) {
    if (this.isBusy || this.state === 'off') return
    super.moveHead(x, y)
    this.report('LASER_HEAD', 'MODE_REPORT', this.position)
    if (this.isMarking) this.markPlace()
  }

  /** Exchanges heads. */
  fit(heads: Partial<Fitted>) {
    Object.assign(this, heads)
    this.report(
      'LASER_HEAD',
      'VALUE_CHANGE',
      heads.passive ? 'drived' : this.isLocked ? 'drivingLock' : 'drivingUnLock',
    )
  }

  lockHead(isLocked: boolean) {
    this.isLocked = isLocked
    this.report('LASER_HEAD', 'VALUE_CHANGE', isLocked ? 'drivingLock' : 'drivingUnLock')
  }

  setPart(name: PartName, isOn: boolean) {
    if (this.parts[name] === isOn) return
    const isAtWork = this.isBusy && this.activity !== 'jog'
    this.parts[name] = isOn
    const { module, words, info = '' }: Part = PARTS[name]
    const isHindered = isAtWork && !isOn && this.missing !== undefined
    this.report(module, words[isOn ? 0 : 1], isHindered ? 'not work' : info)
    if (isHindered) {
      if (name === 'lid' || name === 'key') this.pause()
      if (this.activity === 'framing' || (name !== 'lid' && name !== 'key')) this.stop()
    }
    if (this.isHoming) this.breakHoming()
  }

  override pause() {
    if (this.activity === 'job') super.pause()
  }

  override switchPower(on: boolean) {
    this.isMarking = false
    this.doneAt = -Infinity
    super.switchPower(on)
  }

  private markPlace() {
    this.report('LASER_HEAD', 'MODE_CHANGE', this.position)
  }

  /** What keeps the job on the machine from being done. */
  private get missing() {
    const uses = (tool: ToolType) => this.tasks.some((task) => task.tool === tool)
    return missingPart(this.parts, { isOpen: uses(TOOL_TYPE.BRUSH_CUSTOM), burns: uses(TOOL_TYPE.LASER) })
  }

  private mayWork(): boolean {
    const { missing } = this
    if (!missing) return true
    const { module, words } = PARTS[missing]
    this.report(module, words[1], 'not work')
    return false
  }

  private hasHeadsFor(tasks: readonly Task[]): boolean {
    const wrong = missingHead(
      tasks.map(({ tool }) => tool),
      this,
    )
    if (wrong) this.report('LASER_HEAD', 'VALUE_WARNNING', wrong)
    return !wrong
  }

  /** Without these parts the head must not drive by itself. */
  private breakHoming(): boolean {
    const { parts } = this
    const name = !parts.lid ? 'lid' : !parts.key ? 'key' : hasFloor(parts) ? '' : parts.riser ? 'riserDoor' : 'board'
    if (!name) return false
    this.hasLostHome = true
    this.endTravel()
    this.report('MOTOR_HOME', 'FIND_EXCEPTION', PARTS[name].homing)
    return true
  }

  // How it runs its programs

  protected override startJob() {
    this.earlierSeconds = 0
    this.isBlurred = false
    super.startJob()
  }

  protected override createInterpreter(activity: Activity) {
    const program = super.createInterpreter(activity)
    program.pointing = activity === 'framing'
    const [task] = this.tasks
    if (activity !== 'job') return program
    const { head, touch } = headFor(task.tool, this)
    program.beam = task.tool === TOOL_TYPE.LASER
    program.files = task.files
    program.tool = head.createTool?.(touch - this.thickness, this.penColour)
    this.beside = head.beside
    program.lay(head.beside.x, head.beside.y)
    return program
  }

  protected override get family(): Family {
    const tell = () => {
      if (!this.isBlurred) this.complaints.push('burns out of focus')
      this.isBlurred = true
    }
    const sharpAt = () => PROBE.laser.reach - this.thickness
    return { ...this.model.family, focus: { sharpAt, depth: 8, blur: { from: BLUR, tell } } }
  }

  /** The next program follows by itself. */
  protected override finish(activity: Activity, program: Interpreter) {
    if (activity === 'job' && this.tasks.length > 1) {
      this.earlierSeconds = this.seconds
      this.tasks = this.tasks.slice(1)
      this.settle()
      this.run(this.tasks[0].open(), 'job')
      return
    }
    if (activity === 'job') this.doneAt = performance.now()
    super.finish(activity, program)
  }

  protected override settle() {
    super.settle()
    this.x -= this.beside.x * 1000
    this.y -= this.beside.y * 1000
    this.beside = NOWHERE
  }

  /** A frame is told like a job. */
  protected override tell(change: Change, activity: Activity) {
    super.tell(change, activity === 'framing' ? 'job' : activity)
    if (change === 'stopped' || change === 'failed') this.report('STATUS_CONTROLLER', 'WORK_FINISHED')
  }
}
