import { type Activity, type Change, type MachineOptions, SimulatedMachine } from '../machine'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import type { Program } from '../motion/program'
import { dragKnife } from '../motion/tools'
import { ownNetwork } from '../networks'
import { FLATBED_MODELS, type FlatbedModel, type FlatbedModelName } from './models'
import { CYLINDER_TOP, PIECES } from './pieces'

export interface FlatbedMachineOptions extends MachineOptions {
  model: FlatbedModelName
}

/** Height of most things (mm). */
const SHEET_HEIGHT = 3
/** Farther out of focus, the beam leaves a wide and pale line (mm). */
const BLURRED_FROM = 1
/** Stronger, the beam that shows a frame burns it (thousandths). */
const FRAME_POWER = 100

/** Base of the blade as it is built, and where its axis then meets the material (mm). */
export const BLADE_BASE = 21
const BLADE_CONTACT = -1

const STOPPED = ['Wx06', 'P_FINISH', 'P_IDLE']
const WORDS: Record<Change, string[]> = {
  started: ['P_WORKING'],
  resumed: ['P_WORKING'],
  paused: ['P_HUNG'],
  finished: ['P_FINISH'],
  stopped: STOPPED,
  failed: STOPPED,
}

/** Warning that doesn't end a job: a dirty lens. */
const ADVICE = 'Wx13'

/** An enclosed machine with a camera over its bed. */
export class FlatbedMachine extends SimulatedMachine<FlatbedModel> {
  readonly hotspot: { name: string; password: string }
  /** Settings that users and screens have stored on it. */
  readonly settings = {
    fillLight: 128,
    purifierTimeout: 30,
    purifierCheck: 'enable',
    laserPower: 1,
    beep: '1',
    /** Jobs of its own that the machine offers, a digit each. */
    mode: '0000',
  }
  readonly usage = { jobs: 0, seconds: 0, since: performance.now() }
  /** Height of the material on the bed (mm). */
  thickness = SHEET_HEIGHT
  /** Material on the bed, by its name in `PIECES`. */
  load = 'tags'
  isLidOpen = false
  /** The blade is in use, not the laser. */
  hasBlade = false
  bladeBase = BLADE_BASE
  taskId = ''
  canMeasure = true
  /** It takes what it is sent, but nothing moves. */
  isAsleep = false
  /** Frames wait for the button, as jobs do. */
  holdsFrames = false
  /** Its firmware tells its version in another way, and takes networks only as they are. */
  isOlder = false
  /** The progress of the last job, until it is forgotten. */
  private lastProgress = 0
  private isBlurred = false

  constructor(options: FlatbedMachineOptions) {
    super(options.model, FLATBED_MODELS[options.model], options)
    this.hotspot = ownNetwork(options.model, this.serialNumber)
    // The blade rests above the material until it is used.
    this.axisState = { ...this.axisState, places: { ...this.axisState.places, V: -5000 } }
  }

  get pieces() {
    return PIECES[this.load]
  }

  /** The state in the words of its status record. */
  get status() {
    if (this.isAsleep) return 'P_SLEEP'
    if (this.activity === 'jog') return 'P_IDLE'
    return { ready: 'P_ONLINE_READY_WORK', working: 'P_WORKING', paused: 'P_HUNG' }[this.state as string] ?? 'P_IDLE'
  }

  /** Share of the last job that is done. */
  get jobProgress(): number {
    return (this.isBusy ? this.progress : this.lastProgress) ?? 0
  }

  forgetProgress() {
    this.lastProgress = 0
  }

  // What the links ask for

  override storeJob(open: () => Program, taskId = ''): boolean {
    this.endMove()
    if (this.isLidOpen || this.isAsleep || !super.storeJob(open)) return false
    this.taskId = taskId
    this.lastProgress = 0
    if (taskId) this.say(`taskId:${taskId}`)
    this.say('P_ONLINE_READY_WORK')
    return true
  }

  /** Whether the way round a job could be shown now. */
  get canFrame() {
    return !this.isLidOpen && (this.state === 'idle' || this.activity === 'jog')
  }

  frame(text: string) {
    if (!this.canFrame || this.isAsleep) return
    this.endMove()
    if (!this.runText(text, 'framing')) return
    if ([...text.matchAll(/^[^#\n]*S(\d+)/gm)].some(([, power]) => Number(power) > FRAME_POWER))
      this.complaints.push('was framed with a beam that burns')
    this.reportChange('started', 'framing')
  }

  /** Moves the head without a job. */
  move(text: string): boolean {
    if (this.isAsleep) return true
    this.endMove()
    return this.state === 'idle' && this.runText(text, 'jog')
  }

  /** The height of what lies there and, for a cylinder, where its top is; millimetres. */
  measure(): { measure: number | string; y?: number } {
    if (!this.canMeasure || this.isBusy || this.isAsleep) return { measure: 'failed' }
    const y = this.load === 'cylinder' ? CYLINDER_TOP : this.model.area.height / 2
    return { measure: this.thickness, ...(this.model.blade && { y }) }
  }

  wake() {
    if (!this.isAsleep) return
    this.isAsleep = false
    this.say('P_IDLE')
  }

  // What people do at the machine

  fallAsleep() {
    if (this.state !== 'idle' || this.isAsleep) return
    this.isAsleep = true
    this.say('P_SLEEP')
  }

  override pressStart() {
    if (this.isAsleep) this.wake()
    else if (this.state === 'working' || !this.isLidOpen) super.pressStart()
  }

  lay(load: string) {
    this.load = load
    this.picture.clear()
    this.thickness = load === 'cylinder' ? this.model.cylinderTop : SHEET_HEIGHT
  }

  moveLid(isOpen: boolean) {
    if (this.state === 'off' || isOpen === this.isLidOpen) return
    this.isLidOpen = isOpen
    this.say(isOpen ? 'Wx01' : 'Wx02')
    if (!isOpen) return
    if (this.state === 'ready') this.stop()
    else if (this.activity !== 'jog') this.pause()
  }

  override raise(word?: string) {
    if (this.state === 'off') return
    if (word !== ADVICE && (this.isBusy || this.state === 'ready')) {
      this.forgetJob()
      super.raise(word)
    } else if (word) this.say(word)
  }

  override switchPower(on: boolean) {
    if (!on) this.taskId = ''
    this.isAsleep = false
    super.switchPower(on)
  }

  override stop() {
    const wasWaiting = this.state === 'ready'
    super.stop()
    if (wasWaiting) this.reportChange('stopped', 'job')
  }

  protected override startJob() {
    this.isBlurred = false
    super.startJob()
  }

  protected override finish(activity: Activity, program: Interpreter) {
    if (activity === 'job') {
      this.usage.jobs++
      this.usage.seconds += this.seconds
      this.lastProgress = 1
    }
    super.finish(activity, program)
  }

  protected override createInterpreter(activity: Activity) {
    const program = super.createInterpreter(activity)
    program.pointing = activity === 'framing'
    const { blade } = this.model
    if (!blade || !this.hasBlade) return program
    const contact = BLADE_CONTACT + this.bladeBase - BLADE_BASE
    program.beam = false
    program.tool = dragKnife({ medium: 'cut #28313b', depth: 'V', contact, full: 2, trail: 0.5, beside: blade })
    return program
  }

  protected override get family(): Family {
    const complain = () => {
      if (!this.isBlurred) this.complaints.push('burns out of focus')
      this.isBlurred = true
    }
    const sharpAt = () => this.model.focus - this.thickness
    return { ...this.model.family, focus: { sharpAt, depth: 4, blur: { from: BLURRED_FROM, complain } } }
  }

  private endMove() {
    if (this.activity === 'jog') this.settle()
  }

  protected reportChange(change: Change, activity: Activity) {
    // Of an alarm it only says which.
    if (change === 'failed' && this.modelName === 'HW1') return
    if (activity !== 'jog') for (const word of WORDS[change]) this.say(word)
  }
}
