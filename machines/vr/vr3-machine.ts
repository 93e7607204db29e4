import type { Point } from '@/geometry/points'
import type { Activity } from '../machine'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { FileProgram } from '../motion/program'
import type { Vr3ModelName } from './models'
import { type Attachment, type LightSource, readVr3Program } from './vr3-family'
import type { Description } from './vr3-package'
import { type Frame, VrMachine, type VrMachineOptions } from './vr-machine'

export interface Vr3MachineOptions extends VrMachineOptions {
  model: Vr3ModelName
}

export const FAULTS = {
  heightAxis: { label: 'Height axis is stuck', level: 'error', module: 'MOTOR_ALL', type: 'ELEMENT_ABNORMAL' },
  turningAxis: { label: 'U axis is stuck', level: 'error', module: 'MOTOR_DRIVER', type: 'ELEMENT_ABNORMAL' },
  boardFan: { label: 'Fan of the board is slow', level: 'warning', module: 'BOARD_FAN', type: 'VALUE_WARNING' },
  camera: { label: 'Camera is covered', level: 'warning', module: 'CAMERA', type: 'OPERATION_FAILED' },
}
export type Fault = keyof typeof FAULTS

const IDLE = 'P_IDLE'
const FOCUSING = 'P_AUTOFOCUS'
const SLEEPING = 'P_SLEEP'
/** A head that looks for the surface moves at this speed (mm/min); that is no focusing yet. */
const SEARCH_FEED = 600
/** Way of the head for one press of a focus key (mm). */
const KEY_STEP = 1
const KEY_FEED = 600
const SHEET_HEIGHT = 3
/** Way from the wanted place to where each source burns as it is built (mm). */
const MISSES: Record<LightSource, Point> = { blue: { x: 0.6, y: -0.4 }, red: { x: -1.2, y: 0.9 } }

const offsetText = ({ x, y }: Point, end: string) => `M531X${-x}Y${-y}${end}`

/** A large machine with a camera and a head that measures; a job comes to it as one packed file. */
export class Vr3Machine extends VrMachine {
  /** Height of what lies on the baseplate (mm). */
  override thickness = SHEET_HEIGHT
  attachment: Attachment = 'roller'
  readonly misses = structuredClone(MISSES)
  readonly lights = { fill: 200, exposure: 0, hasInfrared: true }
  readonly faults = new Set<Fault>()
  /** Name of the last photo of a flame. */
  firePhoto = ''
  /** State while it has no work. */
  private rest = IDLE
  private isFocusing = false
  private description: Description | null = null
  private readonly usedSources = new Set<LightSource>()
  /** Puts back the job that a power cut has ended. */
  private restoreJob: (() => void) | null = null
  /** How much higher the head stands than its program knows: it was moved while the power was off (mm). */
  private unseenWay = 0

  constructor(options: Vr3MachineOptions) {
    super(options)
    this.settings.enablePreheat = false
    delete this.settings.homeAfterPowerOn
    this.settings.flameLevelHLSelect = 0
    this.settings.flameAlarmRecord = false
    this.settings.fillLightBrightness = this.lights.fill
    this.settings.purifierBeepEnable = true
    this.settings.fireboxV1_5Used = false
    this.settings.ConveyorURate = '0.7459'
    this.settings.ConveyorAngleCompensate = '0'
    this.settings.zMoveSpeed = 300
    this.settings.globalOffsetZ = 0
    this.settings.focusPower = 20
    this.settings.zPositionSecondCompensate = 0
    if (this.model.lidSensors.length > 1) this.settings.halfAutoFocus = true
    this.settings.laserOffsetBlue = offsetText(MISSES.blue, 'B')
    this.settings.laserOffsetRed = offsetText(MISSES.red, 'R')
    this.settings.secondOffsetFlag = true
    this.height.place = this.model.head.rest + SHEET_HEIGHT
    this.isHomed = true
  }

  override get status() {
    const status = super.status
    return status.mode === IDLE ? { ...status, mode: this.rest } : status
  }

  // What the links ask for

  /** A job as its sender describes it; without that it is a bare program. */
  takeJob(program: string, taskId = '', description: Description | null = null) {
    if (this.isAsleep || !this.storeJob(() => new FileProgram(program), taskId)) return false
    this.forgetLostJob()
    this.description = description
    this.settings.needPreheat = !!description?.light && description.light !== 'blue'
    return true
  }

  override takeFrame(frame: Frame, isKept: boolean) {
    return !this.isAsleep && super.takeFrame(frame, isKept)
  }

  get isAsleep() {
    return this.rest === SLEEPING
  }

  switchMode(mode: string) {
    if (this.isBusy || this.state === 'off' || ![IDLE, FOCUSING, SLEEPING].includes(mode)) return false
    if (mode === this.rest) return true
    this.rest = mode
    this.report('STATUS_CONTROLLER', 'MODE_CHANGE', { mode, taskId: this.settings.taskId })
    return true
  }

  /** Sends the head to a height, and reports when it is there; answers whether it goes. */
  sendHead(z: number, feed: number, isHoming: boolean) {
    if (this.faults.has('heightAxis') || !this.canMoveHeight(z, feed)) return false
    this.wake()
    void this.bringHead(z, feed, isHoming)
    return true
  }

  private async bringHead(z: number, feed: number, isHoming: boolean) {
    if (isHoming) this.isHomed = false
    const isFocusing = this.rest === FOCUSING && !isHoming && feed !== SEARCH_FEED
    if (isFocusing) this.report('STATUS_CONTROLLER', 'FOCUS_STARTED')
    this.isFocusing = isFocusing
    if (!(await this.moveHeight(z, feed, isHoming)) || !isFocusing) return
    this.isFocusing = false
    this.rest = IDLE
    this.report('STATUS_CONTROLLER', 'FOCUS_FINISHED')
  }

  /** `reason` is the machine's own, if it has one. */
  stopHead(reason = '') {
    this.height.stop()
    if (!this.isFocusing) return
    this.isFocusing = false
    this.rest = IDLE
    this.report('STATUS_CONTROLLER', 'FOCUS_STOPED', reason)
  }

  /** A single line: moves the idle head, or switches on the beam that points. */
  obey(line: string) {
    if (this.isBusy || this.state === 'off') return false
    const [, x, y] = /^G0X([\d.]+)Y([\d.]+)F\d+$/.exec(line) ?? []
    const [, power] = /^M3S(\d+)$/.exec(line) ?? []
    if (x) this.moveHead(Number(x), Number(y))
    else if (power) this.lightPower = Number(power)
    return !!(x || power)
  }

  get hasLostJob() {
    return !!this.restoreJob
  }

  /** The job waits for the button where the power cut has ended it, or is forgotten. */
  recoverJob(isWanted: boolean) {
    if (!this.restoreJob || this.isBusy) return false
    if (isWanted) {
      this.restoreJob()
      this.restoreJob = null
      this.reportChange('paused', 'job')
    } else this.forgetLostJob()
    return true
  }

  private forgetLostJob() {
    if (!this.restoreJob) return
    this.restoreJob()
    this.restoreJob = null
    this.settle()
  }

  override dispose() {
    if (!this.isBusy) this.forgetLostJob()
    super.dispose()
  }

  // What people do at the machine

  protected override press(button: string) {
    this.wake()
    if (this.isFocusing) return this.stopHead('Button')
    super.press(button)
  }

  /** Raises or lowers the head by hand. */
  async pressFocusKey(button: '3' | '4') {
    this.wake()
    if (this.isFocusing) return this.stopHead('Button')
    this.report('BUTTON', 'PRESS_DOWN', button)
    await this.moveHeight(this.height.place + (button === '3' ? KEY_STEP : -KEY_STEP), KEY_FEED, false)
    this.report('BUTTON', 'PRESS_UP', button)
  }

  /** Shows where the waiting job will lie. */
  showJob() {
    if (this.state === 'ready' && this.frame) this.takeFrame(this.frame, false)
  }

  override moveLid(isOpen: boolean, sensors?: string[]) {
    super.moveLid(isOpen, sensors)
    if (isOpen && this.model.lidSensors.length > 1) this.stopHead('Gap')
  }

  fallAsleep() {
    if (this.state === 'idle') this.switchMode(SLEEPING)
  }

  private wake() {
    if (this.isAsleep) this.switchMode(IDLE)
  }

  /** Belts differ a little: the machine measures its own. */
  measureBelt(scale: number) {
    this.settings.ConveyorURate = String(scale)
    this.report('CONVEYOR', 'U_RATE', scale)
  }

  measureBeltAngle(angle: number) {
    this.settings.ConveyorAngleCompensate = String(angle)
    this.report('CONVEYOR', 'U_ANGLE', angle)
  }

  /** Its measurements are off by this much (mm), and it knows. */
  shiftCamera(offset: number) {
    this.settings.globalOffsetZ = offset
    this.report('CAMERA', 'VALUE_CHANGE', { globalOffsetZ: offset })
  }

  /** Something of the extinguisher is used up. */
  wearExtinguisher() {
    this.report('FIREBOX_V1_5', 'NEED_MAINTAIN', '2')
  }

  setFault(fault: Fault, isThere: boolean) {
    if (!isThere) {
      this.faults.delete(fault)
      return
    }
    this.faults.add(fault)
    const { module, type, level } = FAULTS[fault]
    this.report(module, type, '', level)
  }

  override get alarms() {
    return [...this.faults].map((fault) => {
      const { level, module, type } = FAULTS[fault]
      return { level, module, type }
    })
  }

  /** A small one pauses the job, a fatal one ends it. */
  override seeFlame(isFatal = false) {
    if (!this.settings.flameAlarm || this.state === 'off') return
    this.firePhoto = `fire_${Date.now()}.jpg`
    if (isFatal) return this.warn('FIRE_RECOGNITION', 'FIND_EXCEPTION', 'fatal')
    this.report('FIRE_RECOGNITION', 'FIND_EXCEPTION', '', 'warning')
    if (this.activity === 'job') this.pause()
  }

  /** The power fails and comes back. */
  cutPower() {
    const putBack = this.activity === 'job' && this.shelve()
    if (putBack)
      this.restoreJob = () => {
        putBack()
        this.unseenWay = this.height.place - this.places.Z / 1000
      }
    this.restart(() => {})
  }

  override switchPower(on: boolean) {
    this.isFocusing = false
    this.rest = IDLE
    super.switchPower(on)
  }

  // How it runs its programs

  protected override createInterpreter(activity: Activity) {
    if (activity === 'job') this.usedSources.clear()
    this.lightPower = 0
    const program = super.createInterpreter(activity)
    program.canRise = false
    return program
  }

  protected override get family(): Family {
    const { attachment, misses, settings, height, thickness, model } = this
    /** Distance from the focus at which the program begins (mm). */
    const offFocus = height.place - (model.head.rest + thickness)
    let place = height.place
    const rules = readVr3Program({
      attachment,
      beltScale: Number(settings.ConveyorURate),
      beltAngle: Number(settings.ConveyorAngleCompensate),
      missOf(source) {
        const [, x = 0, y = 0] =
          /X(-?[\d.]+)Y(-?[\d.]+)/.exec(String(settings[source === 'red' ? 'laserOffsetRed' : 'laserOffsetBlue'])) ?? []
        return { x: misses[source].x + Number(x), y: misses[source].y + Number(y) }
      },
      onSource: (source) => this.usedSources.add(source),
    })
    return {
      ...rules,
      // A program that moves the head follows the surface, or another source of light.
      focus: this.focusAt(() => place - offFocus - this.unseenWay),
      onHeight: (height) => {
        if (height < 0 && place >= 0) this.complaints.push(`drives the head ${-height} mm below the bed`)
        place = height
      },
    }
  }

  protected override settle() {
    super.settle()
    this.height.place += this.unseenWay
    this.unseenWay = 0
  }

  protected override finish(activity: Activity, program: Interpreter) {
    if (activity === 'job') this.judge(program)
    super.finish(activity, program)
  }

  private judge({ axes }: Interpreter) {
    const { description, usedSources } = this
    const light = usedSources.size > 1 ? 'mixed' : [...usedSources][0]
    if (description && light && description.light !== light)
      this.complaints.push(`was described as ${description.light}, but burns with ${light}`)
    const risen = axes.places.Z / 1000 + this.unseenWay - this.height.place
    if (Math.abs(risen) > 0.001) this.complaints.push(`leaves the head ${risen} mm from where it was`)
  }
}
