import { setTimeout as wait } from 'node:timers/promises'
import { isEmptyObject, mapValues, pickBy } from 'es-toolkit'
import { BED_SIZE as BED, INK_CAP, PROBE, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { addPoints, type Point } from '@/geometry/points'
import type { Activity, Change, MachineModel, MachineOptions } from '../machine'
import { emptyAxis } from '../motion/empty-axis'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { ReportingMachine } from '../reporting-machine'
import { type Attachment, ATTACHMENTS } from './attachments'
import { Carriage, type Fitted, SHEET_HEIGHT } from './carriage'
import { readNl3Program } from './family'
import { ACTIVE_HEADS, type ActiveHead, type Head } from './heads'
import type { Task } from './package'
import { hasFloor, missingPart, type Part, type PartName, PARTS, type Parts } from './parts'

const MODEL: MachineModel = {
  version: '40.41.012',
  area: BED,
  limits: { vectorAcceleration: 300, rasterAcceleration: 700, stopAngle: 91 },
  family: readNl3Program(),
}

/** Deeper cuts are made with the focus in the material; farther off the beam misses it (mm). */
const BLURRED_FROM = 3.5
/** Farthest place below zero to which the axes drive (mm). */
const REACH = -40
const HEAD_SPEED_MM_PER_MIN = 9600
/** Time for which it shows that a job is done (ms). */
const END_SHOWN_MS = 2000
/** Milliseconds of a measurement. */
const PROBING_MS = 1500
/** Length of the print head's rows (mm). */
const NOZZLES = 3.6
const INKS = ['#00ffff', '#ff00ff', '#ffff00', '#000000']
const MEASURE_ERRORS = { tooLow: 4, interrupted: 6, tooHigh: 7 }
export type Measuring = 'works' | keyof typeof MEASURE_ERRORS

type Place = Point & { z: number }

/** A machine whose carriage holds a laser, an ink-jet head or a turned tool, and beside it a knife or a pen. */
export class Nl3Machine extends ReportingMachine {
  readonly hotspot: { name: string; password: string }
  readonly carriage = new Carriage()
  /** Height of the material on the bed (mm). */
  thickness = SHEET_HEIGHT
  attachment: Attachment = 'none'
  readonly parts: Parts = {
    lid: true,
    key: true,
    board: true,
    riser: false,
    riserDoor: true,
    fan: true,
    purifier: true,
    pump: false,
  }
  /** Tool for which a single program is meant. */
  toolType: ToolType = TOOL_TYPE.LASER
  isMarking = false
  isHoming = false
  /** Whether it was kept from finding its reference position. */
  hasLostHome = false
  /** 1 is a machine that stands askew, 2 one that is moved. */
  attitude = 0
  /** Outcome of the next measurements; an error has the machine's number. */
  measuring: Measuring = 'works'
  hasInkCable = true
  /** Whether it tells of a newer air pump also where older ones are asked for. */
  tellsPump = true
  /** Whether it answers which tool its rotating head holds. */
  tellsTool = true
  /** Whether frames are taken directly, or only as jobs of the tool for frames. */
  takesFrames = true
  isCleaning = false
  /** Fault that is not yet mended. */
  fault = ''
  private moves: Promise<unknown> = Promise.resolve()
  private tasks: Task[] = []
  private earlierSeconds = 0
  private doneAt = -Infinity
  private isBlurred = false

  constructor(options: MachineOptions) {
    super('NL3', MODEL, options)
    const name = `Quorvel_NL3_${this.serialNumber.replace(/\W/g, '').slice(-6)}`
    this.hotspot = { name, password: 'lathmere' }
    this.settings.fillLightBrightness = 255
    this.settings.purifierTimeout = 10
    this.settings.EXTPurifierTimeout = 10
    this.settings.purifierSpeed = 100
    this.settings.workingMode = ''
    this.settings.flameLevelHLSelect = 3
    this.settings.purifierBlockAlarm = true
    this.settings.beepEnable = true
    this.settings.airassistCut = 100
    this.settings.airassistGrave = 0
    // All heads that come with it were calibrated.
    for (const name of Object.keys(ACTIVE_HEADS) as ActiveHead[]) {
      const { serial }: Head = ACTIVE_HEADS[name]
      if (serial) this.settings[serial.kept] = this.carriage.serialOf(name)
    }
  }

  get power() {
    return this.carriage.head.watts ?? 0
  }

  get status() {
    const subMode = this.activity === 'jog' ? '' : this.workStage
    const isShown = (performance.now() - this.doneAt) * this.timeFactor < END_SHOWN_MS
    return { mode: subMode ? 'Work' : this.fault ? 'P_ERROR' : isShown ? 'P_WORK_DONE' : 'P_IDLE', subMode }
  }

  /** What the axes tell, in millimetres: there the red cross points. */
  get axes(): Place {
    const { X, Y, Z } = this.places
    return { x: X / 1000, y: Y / 1000, z: Z / 1000 }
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
    const isHindered = !!missingPart(this.parts, { isOpen: false, burns: false })
    if (this.state !== 'idle' || isHindered || !this.runText(text, 'framing')) return false
    this.report('STATUS_CONTROLLER', 'WORK_PREPARED')
    this.reportChange('started', 'framing')
    return true
  }

  /** Drives the head without a job, after the moves before it. Like a program it takes ways after "G91". */
  goTo(place: Partial<Place>, feed?: number): Promise<boolean> {
    const arrival = this.moves.then(() => {
      const from = this.axes
      const { isRelative } = this.axisState
      return this.drive(isRelative ? mapValues(place, (way = 0, axis) => from[axis] + way) : place, feed)
    })
    this.moves = arrival
    return arrival
  }

  /** Places that are left out stay. */
  private drive({ x, y, z }: Partial<Place>, feed = HEAD_SPEED_MM_PER_MIN): Promise<boolean> {
    const from = this.axes
    const to = { x: x ?? from.x, y: y ?? from.y, z: z ?? from.z }
    if (this.isCapped && (to.x !== from.x || to.y !== from.y)) this.complaints.push('leaves its cap sideways')
    const within = (value: number, end: number) => Math.min(Math.max(value, REACH), end - REACH).toFixed(3)
    return this.travel(`G0 X${within(to.x, BED.width)} Y${within(to.y, BED.height)} Z${to.z} F${feed}\n`)
  }

  /** Whether an ink head rests in its cap. */
  get isCapped(): boolean {
    const { x, y, z } = this.axes
    return this.carriage.active === 'printer' && x === INK_CAP.x && y === INK_CAP.y && z > 0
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

  /** A single line: a move, from where the one before it ends. */
  obey(line: string) {
    const words = Object.fromEntries(
      [...line.matchAll(/([GXYZF])(-?[\d.]+)/g)].map(([, word, value]) => [word, +value]),
    )
    this.moves = this.moves.then(() => {
      if (words.G === 90 || words.G === 91) this.axisState = { ...this.axisState, isRelative: words.G === 91 }
    })
    const place = pickBy({ x: words.X, y: words.Y, z: words.Z }, (value) => value !== undefined)
    if (!isEmptyObject(place)) void this.goTo(place, words.F)
  }

  /** Lowers its probe where it stands: tenths of a millimetre, or what went wrong. */
  async measure(): Promise<{ value: number; error: number }> {
    await wait(PROBING_MS / this.timeFactor)
    const { measuring, thickness, parts } = this
    const isPrinter = this.carriage.active === 'printer'
    const { reach, offset } = PROBE[!isPrinter ? 'laser' : parts.board ? 'printer' : 'raisedPrinter']
    const error = measuring === 'works' ? (parts.lid ? 0 : MEASURE_ERRORS.interrupted) : MEASURE_ERRORS[measuring]
    return { value: error ? 0 : Math.round((reach - thickness + offset) * 10), error }
  }

  /** Sprays from all nozzles where the head stands. */
  spit(): boolean {
    if (!this.isCleaning || this.carriage.active !== 'printer') return false
    const { x, y } = addPoints(this.axes, this.carriage.besideActive)
    INKS.forEach((colour, index) => {
      const across = (x + index * 0.5) * 1000
      this.picture.of(`ink ${colour}`).burnLine(across, y * 1000, across, (y + NOZZLES) * 1000, 1000)
    })
    return true
  }

  setMarking(isMarking: boolean): boolean {
    if (isMarking && this.state !== 'idle') return false
    this.isMarking = isMarking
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

  /** Fits other heads; without any, another one like the active. */
  fit(heads?: Partial<Fitted>) {
    const { carriage } = this
    if (heads) carriage.fit(heads)
    else carriage.exchange()
    this.tellHead(heads?.passive && 'drived')
  }

  /** What phones leave to computers: the turned tool is known from now on, and where it sits and touches. */
  calibrateTool() {
    const { head, active, miss, touch } = this.carriage
    this.carriage.keepOffsets('active_cut', `X${miss.x}Y${miss.y}`)
    this.carriage.keepOffsets('active_cut_z', `Z${touch}`)
    this.settings[head.serial!.kept] = this.carriage.serialOf(active)
  }

  lockHead(isLocked: boolean) {
    this.carriage.isLocked = isLocked
    this.tellHead()
  }

  tilt(attitude: number) {
    this.attitude = attitude
    if (attitude) this.report('GYRO_SENSOR', attitude === 1 ? 'MACHINE_TILTED' : 'MACHINE_MOVING')
  }

  /** Something breaks, and stays so until it is mended with an empty text. */
  fail(fault: string) {
    this.fault = fault
    if (!fault) return
    const [module, type, info] = fault.split('.')
    this.report(module, type, info, 'fatal')
    if (this.status.subMode) this.stop()
  }

  /** Whatever it does, it no longer knows where its head is. */
  interruptHoming(reason: string) {
    this.hasLostHome = true
    this.endTravel()
    this.report('MOTOR_HOME', 'FIND_EXCEPTION', reason)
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

  private tellHead(change = this.carriage.isLocked ? 'drivingLock' : 'drivingUnLock') {
    this.report('LASER_HEAD', 'VALUE_CHANGE', change)
  }

  private markPlace() {
    this.report('LASER_HEAD', 'MODE_CHANGE', this.position)
  }

  /** What keeps the job on the machine from being done. */
  private get missing() {
    const uses = (tool: ToolType) => this.activity !== 'framing' && this.tasks.some((task) => task.tool === tool)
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
    const wrong = this.carriage.missingFor(tasks.map(({ tool }) => tool))
    if (wrong) this.report('LASER_HEAD', 'VALUE_WARNNING', wrong)
    return !wrong
  }

  /** Ends the way home when parts are missing without which the head must not drive by itself. */
  private breakHoming(): boolean {
    const { parts } = this
    const name = !parts.lid ? 'lid' : !parts.key ? 'key' : hasFloor(parts) ? '' : parts.riser ? 'riserDoor' : 'board'
    if (!name) return false
    this.interruptHoming(PARTS[name].homing)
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
    if (activity === 'jog') return program
    const piece = ATTACHMENTS[this.attachment].piece ?? emptyAxis((text) => this.complaints.push(text))
    const { x, y } = activity === 'job' ? this.useHead(program) : { x: 0, y: 0 }
    program.lay(x, y, piece)
    if (this.attachment !== 'none') program.endless = piece.along
    return program
  }

  /** Answers where it works, from the place of the axes (mm). */
  private useHead(program: Interpreter): Point {
    const [{ tool, files }] = this.tasks
    const head = this.carriage.use(tool, this.thickness)
    program.meetsClamps = true
    program.tool = head.tool
    program.files = files
    return head.beside
  }

  protected override get family(): Family {
    const complain = () => {
      if (!this.isBlurred) this.complaints.push('burns out of focus')
      this.isBlurred = true
    }
    const sharpAt = () => PROBE.laser.reach - this.thickness
    return { ...readNl3Program(), focus: { sharpAt, depth: 8, blur: { from: BLURRED_FROM, complain } } }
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
    this.report('LASER_HEAD', 'MODE_REPORT', this.position)
  }

  /** A frame is told like a job. */
  protected override reportChange(change: Change, activity: Activity) {
    super.reportChange(change, activity === 'framing' ? 'job' : activity)
    if (change === 'stopped' || change === 'failed') this.report('STATUS_CONTROLLER', 'WORK_FINISHED')
  }
}
