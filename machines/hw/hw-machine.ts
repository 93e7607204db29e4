import { addPoints, type Point } from '@/geometry/points'
import type { Activity, Change, MachineOptions } from '../machine'
import { emptyAxis } from '../motion/empty-axis'
import type { Family } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import type { Program } from '../motion/program'
import { ownNetwork } from '../networks'
import { type AlarmRecord, ReportingMachine } from '../reporting-machine'
import { type Attachment, ATTACHMENTS, AXIS_Y, type LoadName, LOADS } from './bed'
import { FIRE } from './faults'
import { type Build, HW_MODELS, type HwModel, type HwModelName } from './models'

export interface HwMachineOptions extends MachineOptions {
  model: HwModelName
}

/** States of a machine without a job. */
const RESTS = ['P_IDLE', 'P_SLEEP', 'P_MEASURE', 'P_WORK_BUSY', 'P_WORK_DONE'] as const
type Rest = (typeof RESTS)[number]

/** Farthest place to which the head drives without a job (mm). */
const REACH: Point = { x: 620, y: 308 }
/** Place of the Z axis at which the beam is sharp on the slats (mm). */
const FOCUS_HEIGHT = 25
/** Farther off, it misses the surface (mm). */
const BLURRED_FROM = 2
export const FULL_LIGHT = 255
/** Shown length of a sheet that a feeder brings (mm). */
const FED = 1000

/** Older heads measure with their camera, newer ones have a probe: where each looks, from the laser spot (mm). */
const OLD_HEAD = /^KVQJ30[1-6]/
const GAUGES = { camera: { x: 55, y: -30 }, probe: { x: 68.4, y: -0.9 } }

/** An enclosed machine with a camera over its bed and one at its head. */
export class HwMachine extends ReportingMachine<HwModel> {
  readonly hotspot: { name: string; password: string }
  load: LoadName = 'sheet'
  /** Height of its highest place over the slats (mm). */
  top = LOADS[this.load].top
  attachment: Attachment = 'none'
  isLidOpen = false
  isLidLocked = false
  isDrawerOpen = false
  hasKey = true
  /** Brightness from 0 to 255, and which infrared lights are on. */
  light = FULL_LIGHT
  readonly infrared = { head: false, bed: false }
  /** Whether it hands out the files of its cameras; one that is starting refuses. */
  handsOutFiles = true
  /** Records that it has kept of a flame. */
  fireRecords = ''
  rest: Rest = 'P_IDLE'
  private readonly lasting: AlarmRecord[] = []

  constructor(options: HwMachineOptions) {
    const model = HW_MODELS[options.model]
    super(options.model, model, { serialNumber: `${model.serials.later}0001`, ...options })
    this.hotspot = ownNetwork(options.model, this.serialNumber)
    Object.assign(this.settings, {
      offlineProtoModeEnable: false,
      offlineProtoProModeEnable: false,
      offlineOptionModeEnable: false,
      flameAlarm: true,
      flameSensitivity: 1,
      flameLevelHLSelect: 3,
      fillLightBrightness: FULL_LIGHT,
      purifierEnable: true,
      purifierTimeout: 10,
      beepEnable: true,
      ...(model.hasKey
        ? { motionMinPowerCarve: 0, motionMinPowerCutting: 0, smokeFanSpeed: 100 }
        : { motionPowerCut: '' }),
    })
    this.tellGauge()
  }

  get power() {
    return this.model.watts
  }

  override get alarms() {
    return this.lasting
  }

  override get boards() {
    return { motion_gd450: this.version, ui_gd330: this.version }
  }

  get hasProbe() {
    return !OLD_HEAD.test(this.serialNumber)
  }

  get status() {
    const subMode = this.activity === 'jog' ? '' : this.workStage
    return { mode: subMode ? 'Work' : this.rest, subMode }
  }

  /** Height of the surface under a place of the bed, over the slats (mm). */
  heightAt(place: Point): number {
    const { heightAt } = LOADS[this.load]
    return heightAt ? heightAt(place, this.top) : this.top
  }

  get build(): Build {
    return this.serialNumber.startsWith(this.model.serials.first) ? 'first' : 'later'
  }

  // What the links ask for

  switchMode(mode: string) {
    if (this.status.subMode || this.state === 'off' || !RESTS.includes(mode as Rest)) return false
    this.rest = mode as Rest
    return true
  }

  override keepSettings(values: Record<string, unknown>) {
    const isKept = super.keepSettings(values)
    this.light = Number(this.settings.fillLightBrightness)
    return isKept
  }

  override storeJob(open: () => Program, taskId = '') {
    if (this.rest === 'P_MEASURE' || this.rest === 'P_WORK_BUSY') return false
    this.endTravel()
    if (!super.storeJob(open, taskId)) return false
    this.rest = 'P_IDLE'
    return true
  }

  /** Drives the head without a job; answers whether it has come there. */
  drive({ x, y }: Point, feed: number): Promise<boolean> {
    const place = (value: number, end: number) => Math.min(Math.max(value, 0), end).toFixed(3)
    const arrival = this.travel(`G0 X${place(x, REACH.x)} Y${place(y, REACH.y)} F${feed}\n`)
    if (this.activity === 'jog' && this.rest === 'P_SLEEP') this.rest = 'P_IDLE'
    return arrival
  }

  /** The place that the head measures. */
  get gauge(): Point {
    return addPoints(this.position, GAUGES[this.hasProbe ? 'probe' : 'camera'])
  }

  /** What the probe at the head says: the height under it, if its light is on. */
  probe(): number | undefined {
    return this.hasProbe && this.infrared.head ? this.heightAt(this.gauge) : undefined
  }

  /** The lid obeys its lock only when it is closed. */
  lockLid(isLocked: boolean) {
    if (isLocked && this.isLidOpen) return false
    this.isLidLocked = isLocked
    return true
  }

  /** Begins the job without a hand at the button: nobody may reach in. */
  startFromAfar() {
    if (this.state !== 'ready' || this.isLidOpen || !this.isLidLocked) return false
    this.pressStart()
    return this.status.subMode === 'working'
  }

  // What people do at the machine

  override pressStart() {
    if (this.activity === 'jog' || this.state === 'off') return
    if (this.state === 'idle') return this.rouse()
    if (this.state === 'working' || this.mayBurn()) super.pressStart()
  }

  /** Another build stands there when it comes back. */
  exchange(build: Build) {
    this.restart(() => {
      this.serialNumber = this.model.serials[build] + this.serialNumber.slice(-4)
      this.tellGauge()
    })
  }

  lay(load: LoadName) {
    this.load = load
    this.top = LOADS[load].top
    this.picture.clear()
    this.attachment = load === 'cylinder' ? 'roller' : 'none'
  }

  moveLid(isOpen: boolean) {
    if (this.state === 'off' || isOpen === this.isLidOpen || (isOpen && this.isLidLocked)) return
    this.isLidOpen = isOpen
    this.report('GAP', isOpen ? 'OPEN' : 'CLOSE')
    if (isOpen) this.pause()
  }

  moveDrawer(isOpen: boolean) {
    this.isDrawerOpen = isOpen
    this.report('DRAWER', isOpen ? 'OPEN' : 'CLOSE')
  }

  turnKey(isIn: boolean) {
    this.hasKey = isIn
    this.report('USB_KEY', isIn ? 'CONNECT' : 'DISCONNECT')
    if (!isIn) this.pause()
  }

  fallAsleep() {
    if (this.state === 'idle') this.rest = 'P_SLEEP'
  }

  /** Says what is wrong. A fatal fault ends the job and lasts until it is mended. */
  fail(fault: string, isFatal: boolean) {
    const [module, type, info] = fault.split('.')
    const level = isFatal ? 'fatal' : 'warning'
    if (fault === FIRE) this.fireRecords += `${new Date().toISOString()} ${level}\n`
    this.report(module, type, info, level)
    if (isFatal) {
      this.lasting.push({ module, type, info, level })
      if (this.status.subMode) this.stop()
    } else if (fault === FIRE) this.pause()
  }

  mend() {
    this.lasting.length = 0
  }

  override pause() {
    if (this.activity === 'job') super.pause()
  }

  override switchPower(on: boolean) {
    if (on === (this.state !== 'off')) return
    this.rest = 'P_IDLE'
    this.isLidLocked = false
    this.infrared.head = false
    this.infrared.bed = false
    super.switchPower(on)
  }

  private mayBurn() {
    const missing = this.isLidOpen ? 'while the lid is open' : !this.hasKey ? 'without the safety key' : ''
    if (missing) this.complaints.push(`cannot burn ${missing}`)
    return !missing
  }

  /** Each probe sits a little elsewhere. */
  private tellGauge() {
    const { x, y } = GAUGES.probe
    this.settings.laserMeasureOffset = this.hasProbe ? `X${x}Y${y}Z0` : undefined
  }

  /** A finished job is looked at, a sleeping machine woken. */
  private rouse() {
    if (this.rest !== 'P_WORK_DONE' && this.rest !== 'P_SLEEP') return
    this.rest = 'P_IDLE'
    this.report('STATUS_CONTROLLER', 'IDLE')
  }

  // How it runs its programs

  protected override createInterpreter(activity: Activity) {
    const program = super.createInterpreter(activity)
    if (activity !== 'job') return program
    program.meetsClamps = true
    const { piece } = ATTACHMENTS[this.attachment]
    program.lay(0, 0, piece ?? emptyAxis((text) => this.complaints.push(text)))
    if (piece) {
      program.endless = piece.along
      if (this.attachment === 'feeder') program.area = { ...program.area, height: FED }
    }
    if (LOADS[this.load].heightAt) program.material = (x, y) => this.heightAt({ x, y: piece ? AXIS_Y : y })
    return program
  }

  protected override get family(): Family {
    let isBlurred = false
    const complain = () => {
      if (!isBlurred) this.complaints.push(`burns more than ${BLURRED_FROM} mm out of focus`)
      isBlurred = true
    }
    // Over a sheet the program is told no heights.
    const sharpAt = (height: number) => FOCUS_HEIGHT - (LOADS[this.load].heightAt ? height : this.top)
    return { ...this.model.family, focus: { sharpAt, depth: 4, blur: { from: BLURRED_FROM, complain } } }
  }

  protected override finish(activity: Activity, program: Interpreter) {
    if (activity === 'job') {
      if (!program.ended) this.complaints.push('has no end')
      this.rest = 'P_WORK_DONE'
    }
    super.finish(activity, program)
  }

  protected override reportChange(change: Change, activity: Activity) {
    super.reportChange(change, activity)
    if (activity !== 'jog' && (change === 'stopped' || change === 'failed')) this.report('STATUS_CONTROLLER', 'IDLE')
  }
}
