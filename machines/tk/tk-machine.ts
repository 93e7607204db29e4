import { compareVersion } from '@/common/versions'
import { type Activity, type Change, type MachineOptions, SimulatedMachine } from '../machine'
import { CELL_MICROMETRES } from '../motion/burn-picture'
import type { Interpreter } from '../motion/interpreter'
import { BEAM } from '../motion/marks'
import { type Program, StreamedProgram } from '../motion/program'
import { ownNetwork } from '../networks'
import { TK_MODELS, type TkModel, type TkModelName } from './models'

export interface TkMachineOptions extends MachineOptions {
  model: TkModelName
  /** Watts of the fitted laser head: 2, 5, 10, 20 or 40; 0 is a head that the machine does not recognise. */
  power?: number
  /** Light that shows the start: 0 the red cross, 1 the weak beam. */
  locateMode?: 0 | 1
}

/** Watts of the head that points with a red dot in its beam's own place. */
const RED_DOT_HEAD = 2

/** Time after which the resting light spot marks its place (ms), and its width (µm). */
const LIGHT_REST = 3000
const SPOT = 400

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

/** An open-frame engraver: its settings, its key and its card, and the words it says. */
export class TkMachine extends SimulatedMachine<TkModel> {
  readonly hotspot: { name: string; password: string }
  /** Settings that the user changes on the machine; a new value stays until the machine is thrown away. */
  readonly settings: {
    locateMode: number
    crossX: number
    crossY: number
    flameAlarm: number
    flameSensitivity: number
    moveStop: number
    limitSwitch: number
  }
  power: number
  hasKey = true
  hasCard = true
  /** The next press of the button asks the cable for the program. */
  private awaitsStream = false
  private awaitsFrame = false
  private stream: StreamedProgram | null = null
  /** Start of the running program. */
  private from = { x: 0, y: 0 }
  private readonly watch = setInterval(() => this.markRest(), LIGHT_REST).unref()
  /** Last place of the light spot. */
  private lit = ''

  constructor(options: TkMachineOptions) {
    super(options.model, TK_MODELS[options.model], options)
    this.power = options.power ?? 10
    // Two models open networks of one name: the ending tells them apart.
    this.hotspot =
      options.model === 'TK3'
        ? ownNetwork('TK2', '3' + this.serialNumber.slice(-3))
        : ownNetwork(options.model, this.serialNumber)
    this.settings = {
      locateMode: options.locateMode ?? 0,
      crossX: 0,
      crossY: 0,
      flameAlarm: 4,
      flameSensitivity: 2,
      moveStop: 0,
      limitSwitch: 0,
    }
    const { x, y } = this.fromCross()
    this.x = x * 1000
    this.y = y * 1000
  }

  /**
   * The way from what the user places a job by to the beam: where the head stands when that lies in the bed's corner.
   */
  private fromCross(): { x: number; y: number } {
    if (this.settings.locateMode !== 0 || this.power === RED_DOT_HEAD) return { x: 0, y: 0 }
    return this.power === 40 ? { x: 0, y: 21 } : { x: this.model.crossDistance, y: 0 }
  }

  /** Whether its firmware tells over the network what it does. */
  get hasSocket() {
    return compareVersion(this.version, this.model.lastVersionWithoutSocket) > 0
  }

  /** Gets the last firmware without a socket, or today's. */
  changeFirmware(hasSocket: boolean) {
    const { version, lastVersionWithoutSocket } = this.model
    this.restart(() => {
      this.version = hasSocket ? version : lastVersionWithoutSocket
    })
  }

  override run(program: Program, activity: Activity): boolean {
    const { x, y } = this
    const isTaken = super.run(program, activity)
    if (isTaken) this.from = { x, y }
    return isTaken
  }

  /** The head goes back: a job begins where its frame began, and once more where the one before was cancelled. */
  override stop() {
    const { activity, from } = this
    super.stop()
    if (activity === 'framing' || activity === 'job') Object.assign(this, from)
  }

  override storeJob(open: () => Program): boolean {
    if (!this.hasCard || !super.storeJob(open)) return false
    this.awaitsStream = false
    return true
  }

  /** Traces the way round a job again and again, until it is stopped. */
  frame(text: string): boolean {
    const isTaken = this.runText(text, 'framing', true)
    const { x, y } = this.fromCross()
    if (isTaken) this.moveOutline(-x, -y)
    return isTaken
  }

  override dispose() {
    clearInterval(this.watch)
    super.dispose()
  }

  private markRest() {
    const { x, y, lightPower, isBusy, lacksKey } = this
    const lit = lightPower && !isBusy && !lacksKey ? `${x} ${y}` : ''
    if (lit && lit === this.lit)
      for (let row = -SPOT / 2; row < SPOT / 2; row += CELL_MICROMETRES)
        this.picture.of(BEAM).burnLine(x - SPOT / 2, y + row, x + SPOT / 2, y + row, lightPower)
    this.lit = lit
  }

  /** The next line of the cable is the way round a job. */
  awaitFrame() {
    this.awaitsFrame = true
  }

  /** Takes it from the cable, if it was announced. */
  takeFrame(text: string): boolean {
    const isAwaited = this.awaitsFrame
    this.awaitsFrame = false
    return isAwaited && this.frame(text)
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

  /** Has the button ask the cable for the program from now on. */
  awaitStream(wanted: boolean) {
    this.awaitsStream = wanted
    if (wanted) this.storedJob = null
    if (!this.isBusy && this.state !== 'off') this.state = wanted ? 'ready' : 'idle'
  }

  /** The job that the button asked for; null when none is expected. */
  get streamedJob(): StreamedProgram | null {
    return this.activity === 'job' ? this.stream : null
  }

  override pressCancel() {
    const isReady = this.state === 'ready'
    if (!this.isBusy && !isReady) return
    this.say('M314 N3')
    this.stop()
    if (isReady) this.say('ok:IDLE')
  }

  /** Sets the light spot (tenths of a percent). Without its key the machine takes no notice, and is dark meanwhile. */
  setLight(power: number) {
    if (!this.lacksKey) this.lightPower = power
  }

  private get lacksKey(): boolean {
    return this.model.hasKey && !this.hasKey
  }

  turnKey(inserted: boolean) {
    if (this.hasKey === inserted) return
    this.hasKey = inserted
    if (!this.model.hasKey) return
    this.say(inserted ? 'M66 S0' : 'M66 S1')
    if (inserted || !this.isBusy || this.activity === 'jog') return
    // A frame just ends.
    this.raise(this.activity === 'framing' ? '[MSG:Pgm End]' : 'ok:KEY_LOCK_ERROR')
  }

  /** Starts a file that lies on the machine's own card. */
  startFromCard(program = CARD_PROGRAM) {
    if (this.runText(program, 'card')) this.say('ok:WORKING_OFFLINE')
  }

  protected override startJob() {
    if (this.lacksKey) return this.say('ok:KEY_LOCK_ERROR')
    if (!this.awaitsStream) return super.startJob()
    this.awaitsStream = false
    const stream = new StreamedProgram(() => this.emit('block'))
    this.run(stream, 'job')
    this.stream = stream
    this.say('ok:WORKING_ONLINE', 'start:workingOnline')
  }

  protected override forgetJob() {
    this.awaitsStream = false
    super.forgetJob()
  }

  protected override reachHome() {
    this.say('M28')
  }

  protected override finish(activity: Activity, program: Interpreter) {
    // A mere return to the origin has said its word already.
    if (activity !== 'jog' || program.started) return super.finish(activity, program)
    this.settle()
  }

  protected override settle() {
    super.settle()
    this.stream = null
  }

  protected reportChange(change: Change, activity: Activity) {
    if (change === 'started' || change === 'resumed') this.say('ok:WORKING_ONLINE')
    else if (change === 'paused') this.say('ok:PAUSING')
    else if (change === 'finished' && activity !== 'jog') this.say('ok:IDLE', '[MSG:Pgm End]')
    else this.say('ok:IDLE')
  }
}
