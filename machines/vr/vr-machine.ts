import { Axis } from '../axis'
import type { Activity, MachineOptions } from '../machine'
import type { Family, Focus } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { ownNetwork } from '../networks'
import { ReportingMachine } from '../reporting-machine'
import { VR_MODELS, type VrModel, type VrModelName } from './models'

export interface VrMachineOptions extends MachineOptions {
  model: VrModelName
}

/** The file that shows where a job will lie. */
export interface Frame {
  text: string
  /** "frame", or "frameExt" over the extender. */
  kind: string
  isLooped: boolean
  /** Millimetres a second of the platform under it. */
  platformSpeed?: number
}

/** Height of the head after power-on (mm), and the speed at which it looks for its end (mm/min). */
const HEIGHT_AT_START = 60
const HOMING_FEED = 600
const HEATING_SECONDS = 10
/**
 * Heights at which the head is sharp on what has no thickness; farther off, the beam leaves a wide and pale line (mm).
 */
const SHARP = { bed: 23.5, extender: 82.6 }
const BLURRED_FROM = 1

/** An enclosed machine with two light sources: its sensors, its settings, and the reports that it sends. */
export class VrMachine extends ReportingMachine<VrModel> {
  readonly hotspot: { name: string; password: string }
  override readonly settings: Record<string, unknown> = {
    enablePreheat: true,
    needPreheat: false,
    workingMode: 'NORMAL',
    homeAfterPowerOn: false,
    purifierTimeout: 10,
    flameAlarm: true,
    gapCheck: true,
    beepEnable: true,
    taskId: '',
  }
  /** Height of the head, and the platform under it. */
  readonly height = new Axis(this, HEIGHT_AT_START)
  readonly platform = new Axis(this)
  isHomed = false
  /** The one that shows where the head is. */
  lightSource = 'blue'
  hasKey = true
  /** The sensors of its lid that see it open. */
  private readonly openSensors = new Set<string>()
  hasPurifier = false
  /** The last one that came; it stays when it is over. */
  frame: Frame | null = null
  private isHeated = false
  /** Height of what lies under the head (mm). */
  thickness = 0
  /** Whether it says where its head is. */
  tellsHeight = true

  constructor(options: VrMachineOptions) {
    super(options.model, VR_MODELS[options.model], options)
    this.hotspot = ownNetwork(this.model.soldAs, this.serialNumber)
    if (this.model.hasPedal) this.settings.gapCheckWithKey = true
  }

  override get power() {
    return this.model.powers
  }

  protected override get noteLevel() {
    return this.model.words.note
  }

  /** Whether a job waits for the button, even while the machine shows where it will lie. */
  get hasJob() {
    return !!this.storedJob
  }

  get status() {
    const { activity, state, frame } = this
    const isFraming = activity === 'framing'
    const des = ((isFraming || state === 'idle') && frame?.kind) || ''
    const subMode = isFraming ? 'working' : activity === 'heating' ? 'HEAT_STARTED' : this.workStage
    return { mode: subMode ? 'Work' : 'P_IDLE', subMode, des }
  }

  // What the links ask for

  /** Keeps it, or shows it at once; answers whether it was taken. */
  takeFrame(frame: Frame, isKept: boolean): boolean {
    if (this.activity === 'framing' && !isKept) return this.replaceFrame(frame)
    if (!frame.text.trim() || this.state === 'off' || this.isBusy) return false
    this.frame = frame
    if (isKept) return true
    this.showFrame(frame)
    this.reportChange('started', 'framing')
    return true
  }

  /** Another outline for the frame that is being shown. */
  replaceFrame(frame: Frame): boolean {
    if (this.activity !== 'framing' || !frame.text.trim()) return false
    this.settle()
    this.frame = frame
    this.showFrame(frame)
    return true
  }

  /** Looks for the end of the height axis. */
  async home(): Promise<boolean> {
    this.report('STATUS_CONTROLLER', 'AXIS_HOME_STARTED')
    this.isHomed = false
    if (!(await this.height.goTo(this.model.head.rest, HOMING_FEED))) return false
    this.isHomed = true
    this.report('STATUS_CONTROLLER', 'AXIS_HOME_FINISHED')
    return true
  }

  protected canMoveHeight(z: number, feed: number) {
    return !this.isBusy && this.state !== 'off' && z >= 0 && z <= this.model.head.highest && feed > 0
  }

  /** Answers when the head is there; false when it does not go, or not that far. */
  async moveHeight(z: number, feed: number, mayHome: boolean): Promise<boolean> {
    if (!this.canMoveHeight(z, feed)) return false
    if (!this.isHomed && !(mayHome && (await this.home()))) return false
    if (!(await this.height.goTo(z, feed))) return false
    this.report('LASER_HEAD', 'MODE_CHANGE', { z })
    return true
  }

  // What people do at the machine

  override pressStart() {
    this.press('1')
  }

  pressPedal() {
    this.press('5')
  }

  turnKey(isIn: boolean) {
    this.hasKey = isIn
    this.report('MACHINE_LOCK', isIn ? 'CLOSE' : 'OPEN')
    this.holdWhenOpen()
  }

  get isLidOpen() {
    return this.openSensors.size > 0
  }

  seesOpen(sensor: string) {
    return this.openSensors.has(sensor)
  }

  /** Opens or closes the lid. One sensor may see it open while the others don't. */
  moveLid(isOpen: boolean, sensors = this.model.lidSensors) {
    for (const sensor of sensors) {
      if (isOpen) this.openSensors.add(sensor)
      else this.openSensors.delete(sensor)
      this.report('GAP', isOpen ? 'OPEN' : 'CLOSE', sensor)
    }
    this.holdWhenOpen()
  }

  plugPurifier(isPlugged: boolean) {
    this.hasPurifier = isPlugged
    this.report('BOARDS', isPlugged ? this.model.words.plugged : 'DISCONNECT', 'purifier_gd330')
  }

  /** A machine that is held in the hand moves all the time. */
  push() {
    if (this.settings.workingMode === 'NORMAL') this.warn('GYRO_SENSOR', 'MACHINE_TILTED')
  }

  seeFlame() {
    if (this.settings.flameAlarm) this.warn('FIRE_RECOGNITION', 'FIND_EXCEPTION')
  }

  override switchPower(on: boolean) {
    if (on === (this.state !== 'off')) return
    this.height.stop()
    this.platform.stop()
    this.isHomed = false
    this.isHeated = false
    this.frame = null
    super.switchPower(on)
    // Without the setting it always does.
    if (on && (this.settings.homeAfterPowerOn ?? true)) void this.home()
  }

  protected press(button: string) {
    if (this.state === 'off') return
    if (this.model.hasPedal) this.report('BUTTON', 'SHOERT_PRESS', button)
    if (this.activity === 'heating') return
    if (this.activity === 'framing') this.stopFrame()
    if (this.state === 'working' || this.mayBurn) super.pressStart()
  }

  private get mayBurn() {
    const { gapCheck, gapCheckWithKey } = this.settings
    return this.hasKey && !(this.isLidOpen && (gapCheck || gapCheckWithKey))
  }

  /** A job waits until the machine is closed again, and then for its button. */
  private holdWhenOpen() {
    const isHeld = !this.hasKey || (this.isLidOpen && this.settings.gapCheck)
    if (isHeld && this.activity === 'job') this.pause()
    else if (!this.hasKey && this.activity === 'framing') this.stopFrame()
  }

  protected warn(module: string, type: string, level = this.model.words.warning) {
    if (this.state === 'off') return
    const word = JSON.stringify({ level, module, type, info: '' })
    const hasWork = this.isBusy || this.state === 'ready'
    this.forgetJob()
    if (hasWork) this.raise(word)
    else this.say(word)
  }

  protected override createInterpreter(activity: Activity) {
    this.axisState = { ...this.axisState, places: { ...this.axisState.places, Z: this.height.place * 1000 } }
    return super.createInterpreter(activity)
  }

  private showFrame({ text, isLooped }: Frame) {
    this.runText(text, 'framing', isLooped)
  }

  /** The job that waits stays. */
  private stopFrame() {
    this.settle()
    this.reportChange('stopped', 'framing')
  }

  override stop() {
    if (this.activity === 'framing') return this.stopFrame()
    super.stop()
  }

  protected override startJob() {
    const { enablePreheat, needPreheat } = this.settings
    this.isHeated = !!(enablePreheat && needPreheat)
    if (!this.isHeated) return super.startJob()
    this.runText(`G4 P${HEATING_SECONDS}`, 'heating')
    this.report('STATUS_CONTROLLER', 'HEAT_STARTED', 'working')
  }

  protected override finish(activity: Activity, program: Interpreter) {
    if (activity === 'heating') {
      this.settle()
      super.startJob()
      return this.holdWhenOpen()
    }
    super.finish(activity, program)
  }

  protected override settle() {
    const wasBusy = this.isBusy
    super.settle()
    if (wasBusy) this.height.place = this.axisState.places.Z / 1000
    if (this.storedJob && this.state === 'idle') this.state = 'ready'
  }

  /** Rules for a beam that is sharp at these heights of the head. */
  protected focusAt(sharpAt: Focus['sharpAt']): Focus {
    let isBlurred = false
    const complain = () => {
      if (!isBlurred) this.complaints.push('burns out of focus')
      isBlurred = true
    }
    return { sharpAt, depth: 4, blur: { from: BLURRED_FROM, complain } }
  }

  protected override get family(): Family {
    const { family } = this.model
    const { G22, M110, G100 } = family.words
    let isCold = this.settings.enablePreheat && !this.isHeated
    // What is round, or lies beside the machine, is brought into focus by eye.
    let sharpAt = this.settings.workingMode === 'NORMAL' ? SHARP.bed : undefined
    const words: Family['words'] = {
      G22: (program, ...line) => {
        if (isCold && !program.pointing) {
          this.complaints.push('burns with a cold infrared source')
          isCold = false
        }
        G22(program, ...line)
      },
      M110: (program, values, line) => {
        if (values.U === 1) sharpAt = SHARP.extender
        M110(program, values, line)
      },
      G100: (...line) => {
        if (sharpAt === SHARP.bed) sharpAt = undefined
        G100(...line)
      },
    }
    const focus = this.focusAt(() => (sharpAt === undefined ? this.height.place : sharpAt + this.thickness))
    return { ...family, focus, words: { ...family.words, ...words } }
  }
}
