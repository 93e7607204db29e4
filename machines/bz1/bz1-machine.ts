import { type Activity, type Change, type MachineModel, type MachineOptions, SimulatedMachine } from '../machine'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import type { Program } from '../motion/program'
import { ownNetwork } from '../networks'
import { bz1Family } from './family'
import { Settings } from './settings'

export interface Bz1MachineOptions extends MachineOptions {
  /** Watts of the fitted laser head; 0 is one that the machine does not recognise. */
  power?: number
  /** All four risers are there. */
  hasRisers?: boolean
}

/** Its own numbers for what it does. */
const DOES = {
  rest: 3,
  measuring: 1,
  marking: 5,
  upgrade: 6,
  frameReady: 11,
  framing: 12,
  ready: 13,
  working: 14,
  paused: 15,
  cancelled: 17,
  finished: 18,
} as const
type Doing = (typeof DOES)[keyof typeof DOES]

const AFTER: Record<Change, Doing[]> = {
  started: [DOES.working],
  resumed: [DOES.working],
  paused: [DOES.paused],
  finished: [DOES.finished, DOES.rest],
  stopped: [DOES.cancelled, DOES.rest],
  failed: [DOES.cancelled, DOES.rest],
}

const MODEL: MachineModel = {
  version: '40.32.013.2025',
  area: { width: 430, height: 390 },
  limits: { vectorAcceleration: 1000, rasterAcceleration: 3000, stopAngle: 91 },
  family: bz1Family(false),
}

/** The cross comes from beside: from the beam to it on material in focus, and `depth` millimetres lower. */
const CROSS = { bottom: { x: 0, y: 21.8 }, top: { x: 0.6, y: 23 }, depth: 55 }
/** Millimetres to the bare bed for a head that has risen all the way: on the machine's feet, and on risers. */
const DISTANCE = { bare: 25, risen: 55 }
/** The way from the head to its probe, and what that reaches below the head's focus. */
export const PROBE = { x: 20.66, y: -26.15, reach: 2 }
/** Height of the material at a place of the bed, from that in the corner at its zero (mm). */
const SURFACES = {
  flat: () => 0,
  slope: (x: number, _y: number) => x * 0.02,
  dome: (x: number, y: number) => Math.max(0, 14 - Math.hypot(x - 215, y - 195) ** 2 / 500),
}
/** Farther out of focus, the beam leaves a wide and pale line. */
const BLURRED_FROM = 2
/** Stronger, the beam that shows a frame burns it (thousandths). */
const FRAME_POWER = 10
/** The warnings with which it goes on: whoever hears them decides. */
const WARNINGS = ['M53 F5', 'M53 W0', 'M53 L1']

/** An open frame with a red cross beside its beam, which tells what it does by numbers. */
export class Bz1Machine extends SimulatedMachine {
  readonly hotspot: { name: string; password: string }
  readonly settings = new Settings()
  does: Doing = DOES.rest
  power: number
  hasKey = true
  hasCard = true
  isLidOpen = false
  /** The riser that it stands on, and whether all four are there. */
  riser = 0
  hasRisers: boolean
  temperature = 30
  isBlinded = false
  /** The state of its probe: 1 is at rest. */
  probe = 1
  hasBrokenProbe = false
  surface: keyof typeof SURFACES = 'flat'
  /** Phones and computers that are connected. */
  clients = 0
  taskId = ''
  /** A cylinder lies on the rollers, in place of a sheet on the bed. */
  hasCylinder = false
  /** The thickness of what lies on the bed, in millimetres. */
  thickness = 3
  /** Versions of its other boards, and of the air pumps that are plugged in. */
  readonly otherBoards = { laser: '40.32.013.2122', network: '40.32.013.2224' }
  readonly pumps = { old: '', new: '' }
  private frame = ''
  /** A job that was sent, before it is said to be whole. */
  private job: (() => Program) | undefined
  private readonly moves: string[] = []
  private isBlurred = false
  /** Number of marked points. */
  private marks = 0

  constructor(options: Bz1MachineOptions) {
    super('BZ1', MODEL, options)
    this.power = options.power ?? 10
    this.hasRisers = options.hasRisers ?? false
    this.hotspot = ownNetwork('BZ1', this.serialNumber)
    this.hotspot.name = `Quorvel_BZ1_${this.serialNumber.replace(/\W/g, '').slice(-6)}`
  }

  /** How far the head has sunk, in millimetres. */
  get z() {
    return this.axisState.places.Z / 1000
  }

  /** How far the head has to sink until what lies on the bed is in focus. */
  get distance() {
    return (this.hasRisers ? DISTANCE.risen : DISTANCE.bare) - this.thickness
  }

  get showsCross() {
    return this.settings.get('M97', 'S') === 0
  }

  get isMeasuring() {
    return this.does === DOES.measuring
  }

  get isFrameReady() {
    return this.does === DOES.frameReady
  }

  get hasPump() {
    return !!(this.pumps.old || this.pumps.new)
  }

  /** How it was calibrated in the factory. */
  get crossText() {
    const { bottom, top, depth } = CROSS
    return `A${bottom.x} B${bottom.y} C${top.x} D${top.y} E${depth}`
  }

  // What the links ask for

  keepJob(open: () => Program): boolean {
    if (!this.hasCard || this.activity === 'job') return false
    this.job = open
    return true
  }

  takeJob() {
    if (this.job) this.storeJob(this.job)
  }

  override storeJob(open: () => Program): boolean {
    this.endMoves()
    if (!this.hasCard || !super.storeJob(open)) return false
    this.tellState(DOES.ready)
    return true
  }

  storeFrame(text: string): boolean {
    if (!text.trim()) return false
    this.frame = text
    if ([...text.matchAll(/^[^#\n]*S(\d+)/gm)].some(([line, power]) => !line.startsWith('M') && +power > FRAME_POWER))
      this.complaints.push('is framed with a beam that burns')
    return true
  }

  /** The frame waits for the button, too. */
  readyFrame() {
    this.endMoves()
    if (this.state === 'idle' && this.frame) this.tellState(DOES.frameReady)
  }

  startFrame() {
    if (this.does !== DOES.frameReady || !this.runText(this.frame, 'framing', true)) return
    const sunk = [...this.frame.matchAll(/^G0?0 ?Z([\d.]+)/gm)].map(([, height]) => Number(height))
    const { x, y } = this.crossOffset(Math.max(0, ...sunk))
    if (this.showsCross) this.moveOutline(x, y)
    this.tellState(DOES.framing)
  }

  /** Begins or ends measuring: only meanwhile its probe comes out. */
  measure(isOn: boolean) {
    if (this.state === 'idle') this.tellState(isOn ? DOES.measuring : DOES.rest)
  }

  /** The probe goes down until it touches what is under it, and hangs out until it is put back. */
  touch() {
    const { x, y } = this.position
    const depth = this.distanceAt(x + PROBE.x, y + PROBE.y) - this.z
    this.probe = 2
    if (this.hasBrokenProbe) return this.say('M363 S2')
    this.say(`M313 Z${depth - PROBE.reach}`)
    this.say('M311 S2')
  }

  /** How far the head has to sink until what lies at a place is in focus. */
  distanceAt(x: number, y: number) {
    return this.distance - SURFACES[this.surface](x, y)
  }

  /** Has its button mark the place under the light from now on. */
  startMarking() {
    this.marks = 0
    if (this.state === 'idle') this.tellState(DOES.marking)
  }

  endFrame() {
    if (this.activity === 'framing') super.stop()
    this.tellState(DOES.rest)
  }

  /** Moves wait for each other; the last one is told. */
  move(text: string) {
    this.moves.push(text)
    this.moveOn()
  }

  override stop() {
    const wasWaiting = this.state === 'ready'
    this.endMoves()
    super.stop()
    if (wasWaiting) this.reportChange('stopped', 'job')
    else if (!this.isBusy) this.tellState(DOES.rest)
  }

  // What people do at the machine

  override pressStart() {
    if (this.does === DOES.frameReady) this.startFrame()
    else if (this.activity === 'framing') this.restFrame()
    else if (this.hasKey && !this.isLidOpen) super.pressStart()
  }

  override pressCancel() {
    if (this.does === DOES.frameReady || this.activity === 'framing') this.endFrame()
    else super.pressCancel()
  }

  override raise(word?: string) {
    if (this.state === 'off') return
    const isWarning = word && WARNINGS.includes(word)
    if (isWarning || !(this.isBusy || this.state === 'ready')) {
      if (word) this.say(word)
      // An alarm is told as a state of its own, which passes.
      if (word?.startsWith('M222')) this.say(`M222 S${this.does}`)
      return
    }
    this.forgetJob()
    super.raise(word)
  }

  /** Moves the head by hand. While points are marked, the user brings the light there and presses the button. */
  override moveHead(x: number, y: number) {
    if (this.does !== DOES.marking) return super.moveHead(x, y)
    const cross = this.showsCross ? this.crossOffset(this.z) : { x: 0, y: 0 }
    super.moveHead(x - cross.x, y - cross.y)
    this.say(`M372 S${this.marks++}X${this.position.x}Y${this.position.y}`)
  }

  turnKey(isIn: boolean) {
    if (this.hasKey === isIn) return
    this.hasKey = isIn
    if (isIn) this.say('M53 S1')
    else this.raise('M53 S0')
  }

  plugCard(isIn: boolean) {
    this.hasCard = isIn
    this.say(`M53 T${Number(isIn)}`)
  }

  moveLid(isOpen: boolean) {
    this.isLidOpen = isOpen
    this.say(`M53 B${Number(isOpen)}`)
    if (isOpen) this.pause()
  }

  raiseOn(riser: number) {
    this.riser = riser
    this.say(`M53 C${riser}`)
  }

  heat(temperature: number) {
    this.temperature = temperature
    this.say(`M1104 T${temperature}`)
  }

  override switchPower(on: boolean) {
    if (on === (this.state !== 'off')) return
    this.does = DOES.rest
    super.switchPower(on)
  }

  protected override startJob() {
    this.isBlurred = false
    super.startJob()
  }

  protected override createInterpreter(activity: Activity) {
    const program = super.createInterpreter(activity)
    program.meetsClamps = activity === 'job'
    if (this.surface !== 'flat') program.material = SURFACES[this.surface]
    return program
  }

  protected override get family(): Family {
    const complain = () => {
      if (!this.isBlurred) this.complaints.push('burns out of focus')
      this.isBlurred = true
    }
    return {
      ...bz1Family(this.hasCylinder),
      focus: { sharpAt: (height) => this.distance - height, depth: 4, blur: { from: BLURRED_FROM, complain } },
    }
  }

  protected override finish(activity: Activity, program: Interpreter) {
    super.finish(activity, program)
    if (activity === 'jog' && !this.moveOn()) this.say('M22')
  }

  protected reportChange(change: Change, activity: Activity) {
    if (activity === 'framing') this.tellState(DOES.rest)
    else if (activity === 'job') AFTER[change].forEach((doing) => this.tellState(doing))
  }

  /** The way from the head, lowered by so many millimetres, to the cross on the material. */
  crossOffset(sunk: number) {
    const { bottom, top, depth } = CROSS
    const share = (this.distance - sunk) / depth
    return { x: bottom.x + (top.x - bottom.x) * share, y: bottom.y + (top.y - bottom.y) * share }
  }

  /** The light stops, and waits for the button again. */
  private restFrame() {
    super.stop()
    this.tellState(DOES.frameReady)
  }

  private moveOn(): boolean {
    if (this.isBusy || this.state !== 'idle') return false
    const text = this.moves.shift()
    return !!text && this.runText(`M17 S1\n${text}\nM18\n`, 'jog')
  }

  private endMoves() {
    this.moves.length = 0
    if (this.activity === 'jog') this.settle()
  }

  private tellState(doing: Doing) {
    if (this.does === doing) return
    this.does = doing
    this.say(`M222 S${doing}`)
  }
}
