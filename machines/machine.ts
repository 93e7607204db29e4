import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { EventEmitter } from 'eventemitter3'
import { type AxisState, axesAtRest } from './motion/axis-state'
import type { Family } from './motion/family'
import { type Area, type Fault, Interpreter, type MotionLimits } from './motion/interpreter'
import { Marks } from './motion/marks'
import { EndlessProgram, type Program, TextProgram } from './motion/program'
import { Runner, type RunReport } from './motion/runner'
import type { AxisPlaces } from './motion/tool'
import { wayOf } from './motion/way'

export type MachineState = 'off' | 'idle' | 'ready' | 'working' | 'paused'
/** Work of the head; only a job and a file from the card burn. */
export type Activity = 'job' | 'framing' | 'jog' | 'card' | 'heating'
export type Change = 'started' | 'paused' | 'resumed' | 'finished' | 'stopped' | 'failed'

export interface MachineModel {
  version: string
  /** Area of a program that names none, and the bed that people see. */
  area: Area
  limits: MotionLimits
  /** Rules by which it reads its programs. */
  family: Family
  /** Its axes count on when its head is pushed by hand, as if that were where it was, until it is sent home. */
  isPushedUnnoticed?: boolean
}

export interface MachineOptions {
  name?: string
  serialNumber?: string
  version?: string
  /** Seconds of the machine in one real second; Infinity runs as fast as it can. */
  timeFactor?: number
}

interface MachineEvents {
  /** A status word, as the socket and as the cable carry it. */
  word: (word: string, cableWord: string) => void
  /** A block of a streamed program was taken. */
  block: () => void
  /** All links end at once; the machine goes on. */
  drop: () => void
  power: (on: boolean) => void
  /** The machine has left the one network for the other. */
  network: () => void
}

/** Seconds that a machine is away after an update. */
const RESTART_SECONDS = 4
/** Milliseconds that the answer to whoever asked for it has before the machine goes. */
const REPLY_TIME = 50

/**
 * What all machines are: a head over a bed, a job that waits for the button, and words about what becomes of it. A
 * family adds its words, its settings and its own buttons. Links only pass these on.
 */
export abstract class SimulatedMachine<Model extends MachineModel = MachineModel> extends EventEmitter<MachineEvents> {
  /** Marks on the material. */
  readonly picture = new Marks()
  serialNumber: string
  name: string
  version: string
  /** The network that the machine opens for a phone, and the one that it has joined. */
  abstract readonly hotspot: { name: string; password: string }
  wifi = { name: '', password: '' }
  /** Network in which others reach it: the home's, its own, or none as long as it is in its box. */
  reach: 'home' | 'own' | 'none' = 'home'
  /** Address at which its links answer. */
  address = '127.0.0.1'
  /** Mistakes of programs, the newest last. */
  readonly complaints: string[] = []
  /** The report of the last job that came to its end. */
  lastReport: RunReport | null = null
  state: MachineState = 'idle'
  activity: Activity | null = null
  /** Power of the beam that only points, in tenths of a percent. */
  lightPower = 0
  /** Micrometres. At first it stands at its origin. */
  x = 0
  y = 0
  protected axisState: AxisState
  /** Height of what lies on the bed under a place, in millimetres; without it the bed is bare. */
  material?: (x: number, y: number) => number
  /** Lines that the beam traces while it frames (mm of the bed). */
  outline: number[][] = []
  protected interpreter: Interpreter | null = null
  protected storedJob: (() => Program) | null = null
  private runner: Runner | null = null
  private clock: number
  private area: Area
  private restarting: NodeJS.Timeout | undefined
  private ownFolder = ''

  constructor(
    readonly modelName: string,
    readonly model: Model,
    options: MachineOptions,
  ) {
    super()
    this.area = model.area
    this.axisState = axesAtRest(model.family.origin)
    this.name = options.name ?? `Simulated ${modelName}`
    this.version = options.version ?? model.version
    this.serialNumber = options.serialNumber ?? `${modelName}-SIM-0001`
    this.clock = options.timeFactor ?? 1
  }

  /** Says what has become of the program that runs or ran. */
  protected abstract reportChange(change: Change, activity: Activity): void

  get timeFactor() {
    return this.clock
  }

  set timeFactor(factor: number) {
    this.clock = factor
    if (this.runner) this.runner.timeFactor = factor
  }

  /** Versions of its boards, where each has one of its own. */
  get boards(): Record<string, string> | undefined {
    return undefined
  }

  get isBusy() {
    return this.state === 'working' || this.state === 'paused'
  }

  /** The area of the last program, so that a picture on an extension is seen whole. */
  get bed(): Area {
    const { width, height } = this.model.area
    const used = this.interpreter?.area ?? this.area
    return { width: Math.max(width, used.width), height: Math.max(height, used.height) }
  }

  /** How long the running program has been at work, by the machine's own clock. */
  get seconds(): number {
    return this.runner?.report.seconds ?? 0
  }

  /** Share of the running job that was read, 0 to 1. */
  get progress(): number | undefined {
    return this.runner?.progress
  }

  /** Where the laser spot is, in millimetres. */
  get position(): { x: number; y: number } {
    const head = this.runner ?? this
    return { x: head.x / 1000, y: head.y / 1000 }
  }

  /** Where what is sent to the machine may lie until it is thrown away. */
  get folder() {
    this.ownFolder ||= mkdtempSync(join(tmpdir(), 'lathmere-machine-'))
    return this.ownFolder
  }

  /** Where its axes stand, in micrometres. */
  get places(): AxisPlaces {
    const { runner } = this
    const { x, y } = runner ?? this
    const axes = runner?.axes ?? this.axisState
    return { ...axes.places, X: x - axes.aside.X, Y: y - axes.aside.Y }
  }

  // What the links ask for

  /** Keeps a job until the button is pressed; answers false when the machine cannot take it. */
  storeJob(open: () => Program): boolean {
    if (this.isBusy || this.state === 'off') return false
    this.storedJob = open
    this.state = 'ready'
    return true
  }

  run(program: Program, activity: Activity): boolean {
    if (this.isBusy || this.state === 'off') {
      program.close?.()
      return false
    }
    const interpreter = this.createInterpreter(activity)
    this.interpreter = interpreter
    if (activity === 'job' || activity === 'card') this.picture.beginJob()
    this.state = 'working'
    this.activity = activity
    this.runner = new Runner(program, interpreter, this.picture, this.timeFactor, {
      onHome: () => this.reachHome(),
      onLight: (power) => {
        this.lightPower = power
      },
      onFault: (fault) => this.abort(fault),
      onEnd: (report) => {
        if (activity === 'job' || activity === 'card') this.lastReport = report
        this.finish(activity, interpreter)
      },
    })
    return true
  }

  runText(text: string, activity: Activity, isLooped = false) {
    if (!text.trim()) return false
    const isTaken = this.run(isLooped ? new EndlessProgram(text) : new TextProgram(text), activity)
    if (isTaken && activity === 'framing') this.outline = wayOf(text, this.createInterpreter(activity))
    return isTaken
  }

  pause() {
    if (this.state !== 'working') return
    this.runner?.pause()
    this.state = 'paused'
    this.reportChange('paused', this.activity!)
  }

  resume() {
    if (this.state !== 'paused') return
    this.runner?.resume()
    this.state = 'working'
    this.reportChange('resumed', this.activity!)
  }

  stop() {
    this.forgetJob()
    if (!this.isBusy) return
    const { activity } = this
    this.settle()
    this.reportChange('stopped', activity!)
  }

  /** Is away for some seconds, as after an update; the change is made meanwhile. */
  restart(change: () => void) {
    clearTimeout(this.restarting)
    const away = Math.max(200, (RESTART_SECONDS * 1000) / this.timeFactor)
    this.restarting = setTimeout(() => {
      this.switchPower(false)
      change()
      this.restarting = setTimeout(() => this.switchPower(true), away)
    }, REPLY_TIME)
  }

  enterNetwork(reach: 'home' | 'own' | 'none') {
    if (this.reach === reach) return
    this.reach = reach
    this.emit('network')
  }

  // What people do at the machine

  /** The one button: starts, pauses and goes on. */
  pressStart() {
    if (this.state === 'working') this.pause()
    else if (this.state === 'paused') this.resume()
    else if (this.state === 'ready') this.startJob()
  }

  /** Ends the job at the machine itself. */
  pressCancel() {
    if (this.isBusy || this.state === 'ready') this.stop()
  }

  /** A sensor speaks up: whatever runs is over. */
  raise(word?: string) {
    if (this.state === 'off') return
    const activity = this.activity ?? 'job'
    this.settle()
    if (word) this.say(word)
    this.reportChange('failed', activity)
  }

  /** Pushes the head by hand; millimetres. */
  moveHead(x: number, y: number) {
    if (this.isBusy) return
    const { axisState: axes, bed } = this
    const fromX = this.x
    const fromY = this.y
    this.x = Math.round(Math.max(0, Math.min(bed.width, x)) * 1000)
    this.y = Math.round(Math.max(0, Math.min(bed.height, y)) * 1000)
    if (!this.model.isPushedUnnoticed) return
    const { X, Y } = axes.zeros
    this.axisState = { ...axes, zeros: { ...axes.zeros, X: X + this.x - fromX, Y: Y + this.y - fromY } }
  }

  dropLinks() {
    this.emit('drop')
  }

  switchPower(on: boolean) {
    if (on === (this.state !== 'off')) return
    this.settle()
    this.forgetJob()
    this.lightPower = 0
    this.state = on ? 'idle' : 'off'
    this.emit('power', on)
  }

  /** Throws the machine away. */
  dispose() {
    clearTimeout(this.restarting)
    this.removeAllListeners()
    this.switchPower(false)
    if (this.ownFolder) rmSync(this.ownFolder, { recursive: true, force: true })
  }

  say(word: string, cableWord = word) {
    this.emit('word', word, cableWord)
  }

  // What a family may do in a way of its own

  /** How it reads its programs. */
  protected get family(): Family {
    return this.model.family
  }

  protected createInterpreter(_activity: Activity) {
    const { family } = this
    const { area, limits } = this.model
    const interpreter = new Interpreter(Math.round(this.x), Math.round(this.y), area, limits, family, this.axisState)
    interpreter.material = this.material
    return interpreter
  }

  /** What people see runs beside the beam, so many millimetres away. */
  protected moveOutline(x: number, y: number) {
    this.outline = this.outline.map((line) => line.map((place, index) => place + (index % 2 ? y : x)))
  }

  protected startJob() {
    const open = this.storedJob
    this.storedJob = null
    if (open && this.run(open(), 'job')) this.reportChange('started', 'job')
  }

  protected forgetJob() {
    this.storedJob = null
    if (this.state === 'ready') this.state = 'idle'
  }

  protected reachHome() {}

  protected finish(activity: Activity, _program: Interpreter) {
    this.settle()
    this.reportChange('finished', activity)
  }

  /** Leaves the head where it stands. */
  protected settle() {
    const { runner } = this
    this.area = this.interpreter?.area ?? this.area
    runner?.stop()
    if (runner) this.standAs(runner)
    this.runner = null
    this.interpreter = null
    this.activity = null
    this.outline = []
    if (this.isBusy) this.state = 'idle'
  }

  /** Takes a running program off the machine; what it answers puts it back, paused where it was. */
  protected shelve(): (() => void) | null {
    const { runner, interpreter, activity } = this
    if (!runner) return null
    runner.pause()
    this.standAs(runner)
    this.runner = null
    this.interpreter = null
    this.activity = null
    this.state = 'idle'
    return () => {
      this.runner = runner
      this.interpreter = interpreter
      this.activity = activity
      this.state = 'paused'
    }
  }

  private standAs({ x, y, axes }: Runner) {
    this.x = x - axes.aside.X
    this.y = y - axes.aside.Y
    this.axisState = { ...axes, aside: { X: 0, Y: 0 } }
  }

  private abort({ word, text }: Fault) {
    this.complaints.push(text)
    this.raise(word)
  }
}
