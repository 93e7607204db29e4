import { EventEmitter } from 'eventemitter3'
import { BurnPicture } from '../motion/burn-picture'
import { type Area, type Fault, Interpreter } from '../motion/interpreter'
import { type Program, StreamedProgram, TextProgram } from '../motion/program'
import { Runner, type RunReport } from '../motion/runner'
import { TK_MODELS, type TkModel, type TkModelName } from './models'

export type TkState = 'off' | 'idle' | 'ready' | 'working' | 'paused'
/** What the head is busy with; only a job and a file from the card burn. */
export type Activity = 'job' | 'framing' | 'jog' | 'card'

export interface TkMachineOptions {
  model: TkModelName
  name?: string
  serialNumber?: string
  version?: string
  /** Watts of the fitted laser head: 2, 5, 10, 20 or 40; 0 is a head that the machine does not recognise. */
  power?: number
  /** How the start is found: 0 by red cross, 1 by the weak beam. */
  locateMode?: 0 | 1
  /** Seconds of the machine in one real second; Infinity runs as fast as it can. */
  timeFactor?: number
}

export const FAULTS = [
  'err:flameCheck',
  'err:movingCheck',
  'err:tiltCheck',
  'err:limitCheck',
  'ok:TMP_ERROR',
  'ok:ERROR',
] as const

/** What the user changes on the machine; a new value stays until the machine is thrown away. */
export interface TkSettings {
  name: string
  locateMode: number
  crossX: number
  crossY: number
  flameAlarm: number
  flameSensitivity: number
  moveStop: number
  limitSwitch: number
  wifi: { name: string; password: string }
}

interface TkEvents {
  /** A status word, as the socket and as the cable carry it. */
  word: (word: string, cableWord: string) => void
  /** A block of a streamed program was taken. */
  block: () => void
  /** All links end at once; the machine goes on. */
  drop: () => void
  power: (on: boolean) => void
}

const CARD_PROGRAM = `M17 S1
M207 S1
M101
G92 X0 Y0
G90
G1 X0 Y0 F3000 S400
G1 X20 S400
G1 Y20
G1 X0
G1 Y0
G1 S0
M18
`

/** An open-frame engraver: its state, its buttons and the words it says. Links only pass these on. */
export class TkMachine extends EventEmitter<TkEvents> {
  readonly picture = new BurnPicture()
  readonly model: TkModel
  readonly modelName: TkModelName
  readonly serialNumber: string
  readonly settings: TkSettings
  /** The network that the machine opens for a phone. */
  readonly hotspot: { name: string; password: string }
  /** Where its links answer. */
  address = '127.0.0.1'
  /** What a program did wrong, newest last. */
  readonly complaints: string[] = []
  /** Of the last job that came to its end. */
  lastReport: RunReport | null = null
  version: string
  power: number
  state: TkState = 'idle'
  activity: Activity | null = null
  hasKey = true
  hasCard = true
  /** Power of the beam that only points, in tenths of a percent. */
  lightPower = 0
  /** Micrometres. */
  x: number
  y: number
  /** Where the running program began. */
  private from: [x: number, y: number] = [0, 0]
  private clock: number
  private runner: Runner | null = null
  private interpreter: Interpreter | null = null
  private area: Area
  private storedJob: (() => Program) | null = null
  /** The next press of the button asks the cable for the program. */
  private awaitsStream = false
  private stream: StreamedProgram | null = null

  constructor(options: TkMachineOptions) {
    super()
    this.modelName = options.model
    this.model = TK_MODELS[options.model]
    this.area = this.model.area
    this.x = Math.round(this.area.width * 500)
    this.y = Math.round(this.area.height * 500)
    this.version = options.version ?? this.model.version
    this.power = options.power ?? 10
    this.clock = options.timeFactor ?? 1
    this.serialNumber = options.serialNumber ?? `${options.model}-SIM-0001`
    this.hotspot = { name: `Quorvel_${options.model}_v2_${this.serialNumber.slice(-4)}`, password: 'lathmere' }
    this.settings = {
      name: options.name ?? `Simulated ${options.model}`,
      locateMode: options.locateMode ?? 0,
      crossX: 0,
      crossY: 0,
      flameAlarm: 4,
      flameSensitivity: 2,
      moveStop: 0,
      limitSwitch: 0,
      wifi: { name: '', password: '' },
    }
  }

  get timeFactor() {
    return this.clock
  }

  set timeFactor(factor: number) {
    this.clock = factor
    if (this.runner) this.runner.timeFactor = factor
  }

  get isBusy() {
    return this.state === 'working' || this.state === 'paused'
  }

  /** The area of the last program, so that a picture on the extension kit is seen whole. */
  get bed(): Area {
    const { width, height } = this.model.area
    const used = this.interpreter?.workArea ?? this.area
    return { width: Math.max(width, used.width), height: Math.max(height, used.height) }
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

  // What the links ask for

  /** Keeps a job until the button is pressed; answers false when the machine cannot take it. */
  storeJob(open: () => Program): boolean {
    if (this.isBusy || this.state === 'off' || !this.hasCard) return false
    this.storedJob = open
    this.awaitsStream = false
    this.state = 'ready'
    return true
  }

  run(program: Program, activity: Activity): boolean {
    if (this.isBusy || this.state === 'off') {
      program.close?.()
      return false
    }
    const interpreter = new Interpreter(Math.round(this.x), Math.round(this.y), this.model.area, this.model.limits)
    this.interpreter = interpreter
    this.state = 'working'
    this.activity = activity
    this.from = [this.x, this.y]
    this.runner = new Runner(program, interpreter, this.picture, this.timeFactor, {
      onHome: () => this.say('M28'),
      onLight: (power) => (this.lightPower = power),
      onFault: (fault) => this.abort(fault),
      onEnd: (report) => {
        if (activity === 'job' || activity === 'card') this.lastReport = report
        this.settle()
        // A mere return to the origin has said its word already.
        if (activity !== 'jog') this.say('ok:IDLE', '[MSG:Pgm End]')
        else if (interpreter.started) this.say('ok:IDLE')
      },
    })
    return true
  }

  runText(text: string, activity: Activity) {
    return this.run(new TextProgram(text), activity)
  }

  /** Program lines that come one by one over the cable, as a jog does. */
  feed(line: string) {
    if (!this.stream) {
      const stream = new StreamedProgram(() => undefined)
      if (!this.run(stream, 'jog')) return
      this.stream = stream
    }
    this.stream.push(line + '\n')
  }

  /** From now on the button asks the cable for the program. */
  awaitStream(wanted: boolean) {
    this.awaitsStream = wanted
    if (wanted) this.storedJob = null
    if (!this.isBusy && this.state !== 'off') this.state = wanted ? 'ready' : 'idle'
  }

  /** The job that the button asked for; null when none is expected. */
  get streamedJob(): StreamedProgram | null {
    return this.activity === 'job' ? this.stream : null
  }

  pause() {
    if (this.state !== 'working') return
    this.runner?.pause()
    this.state = 'paused'
    this.say('ok:PAUSING')
  }

  stop() {
    this.storedJob = null
    this.awaitsStream = false
    if (this.state === 'ready') this.state = 'idle'
    if (!this.isBusy) return
    const { activity, from } = this
    this.settle()
    // The job begins where its frame began.
    if (activity === 'framing') [this.x, this.y] = from
    this.say('ok:IDLE')
  }

  // What people do at the machine

  /** The one button: starts, pauses and goes on. */
  pressStart() {
    if (this.state === 'working') return this.pause()
    if (this.state === 'paused') {
      this.runner?.resume()
      this.state = 'working'
      return this.say('ok:WORKING_ONLINE')
    }
    if (this.state !== 'ready') return
    if (this.model.hasKey && !this.hasKey) return this.say('ok:KEY_LOCK_ERROR')
    if (this.awaitsStream) {
      this.awaitsStream = false
      const stream = new StreamedProgram(() => this.emit('block'))
      this.run(stream, 'job')
      this.stream = stream
      return this.say('ok:WORKING_ONLINE', 'start:workingOnline')
    }
    const open = this.storedJob
    this.storedJob = null
    if (!open || !this.run(open(), 'job')) return
    this.say('ok:WORKING_ONLINE')
  }

  /** Ends the job at the machine itself. */
  pressCancel() {
    if (!this.isBusy && this.state !== 'ready') return
    this.say('M314 N3')
    if (this.isBusy) this.stop()
    else {
      this.stop()
      this.say('ok:IDLE')
    }
  }

  turnKey(inserted: boolean) {
    if (this.hasKey === inserted) return
    this.hasKey = inserted
    if (!this.model.hasKey) return
    this.say(inserted ? 'M66 S0' : 'M66 S1')
    if (!inserted && this.isBusy && this.activity !== 'jog') this.raise('ok:KEY_LOCK_ERROR')
  }

  /** Starts a file that lies on the machine's own card. */
  startFromCard(program = CARD_PROGRAM) {
    if (this.runText(program, 'card')) this.say('ok:WORKING_OFFLINE')
  }

  /** A sensor speaks up: whatever runs is over. */
  raise(word: string) {
    if (this.state === 'off') return
    this.settle()
    this.say(word)
    this.say('ok:IDLE')
  }

  /** Pushes the head by hand; millimetres. */
  moveHead(x: number, y: number) {
    if (this.isBusy) return
    this.x = Math.round(Math.max(0, Math.min(this.bed.width, x)) * 1000)
    this.y = Math.round(Math.max(0, Math.min(this.bed.height, y)) * 1000)
  }

  dropLinks() {
    this.emit('drop')
  }

  switchPower(on: boolean) {
    if (on === (this.state !== 'off')) return
    this.settle()
    this.storedJob = null
    this.awaitsStream = false
    this.lightPower = 0
    this.state = on ? 'idle' : 'off'
    this.emit('power', on)
  }

  say(word: string, cableWord = word) {
    this.emit('word', word, cableWord)
  }

  private abort({ word, text }: Fault) {
    this.complaints.push(text)
    this.settle()
    this.say(word)
    this.say('ok:IDLE')
  }

  /** Leaves the head where it stands. */
  private settle() {
    const { runner } = this
    this.area = this.interpreter?.workArea ?? this.area
    if (runner) {
      runner.stop()
      this.x = runner.x
      this.y = runner.y
    }
    this.runner = this.interpreter = this.stream = this.activity = null
    if (this.isBusy) this.state = 'idle'
  }
}
