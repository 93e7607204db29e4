import { BED_SIZE, HEAD_CODE, PROCESSING_MODE as MODE, toFixedNumber } from '@lathmere/common'
import {
  connected,
  firmwareCurrent,
  flameCheck,
  FRAME_CHECKS,
  explainBy,
  JOB_CHECKS,
  neededField,
  parametersSet,
  restReason,
  tellBusy,
  type About,
  type Check,
  type Message,
  type Model,
  type Run,
} from '@lathmere/framework'
import type { Nl3Form } from './catalogues'
import { floorFault } from './floors'
import { calibrated } from './head-guard'
import { HEADS, wattsOf } from './heads'
import type { FittedHeads, Nl3, Nl3Driver, Nl3Info } from './info'
import { hasOwnPen, headOf } from './job/tasks'
import { lookOf, tellsLaser, toolsFor, wattsWanted } from './tool-look'

/** Most runs that a job can have. */
const MOST_TASKS = 15

/** The modes whose distance is typed; in the others it is measured just before the job. */
const TYPED: readonly string[] = [MODE.LASER_PLANE, MODE.LASER_CYLINDER, MODE.SCREEN_PRINT]
const distanceFor = (reason: string) => neededField<Nl3Form>('focalLen', reason, (_form, mode) => TYPED.includes(mode))
/** Measures of the material that have to be known before anything else. */
export const MEASURED = [distanceFor('device.process.focal_length_is_empty')]
const fewTasks: Check = {
  name: 'maxTask',
  refuses: (_machine, { job }) => (job?.runs.length ?? 0) > MOST_TASKS,
  explain: explainBy('device.nl2.task_max_tips'),
}

/** Part that a check is about: lid, key and fan; what closes the machine from below; its heads. */
export type Part = 'machine' | 'floor' | 'head'

/** Its reason can stand beside the part that it is about; elsewhere it is told as a message. */
export interface PartCheck extends Check<Nl3> {
  readonly part: Part
  /** Whether nothing else can be found out while it refuses. */
  readonly isDecisive?: boolean
  reason(machine: Nl3, about: About): Message
}

/** Makes a check that tells its reason as a message; the reason may be no more than the message's key. */
const check = (given: Omit<PartCheck, 'reason'> & { reason: string | PartCheck['reason'] }): PartCheck => {
  const { reason: why } = given
  const reason = typeof why === 'string' ? () => ({ key: why }) : why
  return {
    ...given,
    reason,
    explain: (machine, about) => void machine.app.show({ type: 'info', ...reason(machine, about) }),
  }
}

const modeOf = ({ job, page = job }: About) => page?.mode ?? MODE.LASER_PLANE
const usesHead = (about: About, isWanted: (head: (typeof HEADS)[keyof typeof HEADS]) => boolean) =>
  toolsFor(about).some((tool) => isWanted(HEADS[headOf(tool)]))

// The machine itself

const there = check({
  part: 'machine',
  name: connected.name,
  reason: 'device.status.please_connect_device',
  isDecisive: true,
  refuses: ({ driver }) => !driver,
})
export const free: PartCheck = {
  ...check({
    part: 'machine',
    name: 'idle',
    reason: 'device.nl2.device_busy',
    isDecisive: true,
    refuses: async ({ driver }) => !(await driver?.isFree()),
  }),
  explain: tellBusy,
}
/** The user is asked to have it brought there. */
const atHome = check({
  part: 'machine',
  name: 'needResetHoming',
  reason: 'device.nl2.please_reset_home',
  refuses: async ({ driver }) => !!(await driver?.hasLostHome()),
})
const still = check({
  part: 'machine',
  name: 'homing',
  reason: 'device.nl2.reset_homing',
  refuses: async ({ driver }) => !!(await driver?.isHoming()),
})
const key = check({
  part: 'machine',
  name: 'usbKey',
  reason: 'device.nl2.use_usb_key',
  refuses: ({ info }) => !info.hasKey,
})
/** The user's own pens are of all lengths, and may stick out of the cover. */
const usesOwnPen = (run?: Run) => !!run?.programs.some(hasOwnPen)

export const whyResting = ({ isCovered, hasKey }: Nl3Info, run?: Run) =>
  restReason(isCovered === false && !usesOwnPen(run), hasKey)

const LASER_MODES: readonly string[] = [MODE.LASER_PLANE, MODE.LASER_CYLINDER]

/** Whoever has fitted another head may have left the cover open: the button does nothing until it is closed. */
export const startTip = (mode: string, run?: Run): string | undefined =>
  LASER_MODES.includes(mode) || usesOwnPen(run) ? undefined : 'ipad.process.process_ready_tip1_nl3'

const covered = check({
  part: 'machine',
  name: 'gap',
  reason: 'device.nl2.first_close_gap',
  refuses: ({ info }, { run }) => !info.isCovered && !usesOwnPen(run),
})
const fan = check({
  part: 'machine',
  name: 'isNeedSmokingFan',
  reason: 'device.nl2.smoking_no_install',
  refuses: ({ info }, about) => !info.hasFan && usesHead(about, (head) => head === HEADS.LASER),
})

// What closes it from below: the laser must not shine out there

const closedBelow = check({
  part: 'floor',
  name: 'heightenOrDrawerCheck',
  refuses: ({ info, app }) => !!floorFault(info, app),
  reason: ({ info, app }) => floorFault(info, app)!,
})
/** Board on which lies what is calibrated. */
const onBoard = check({
  part: 'floor',
  name: 'drawer',
  refuses: ({ info }) => !info.hasBaseBoard,
  reason: ({ app }) => ({
    key: 'device.nl2.border_heighten_tip',
    values: { boardOrHeighten: app.text('device.nl2.base_board') },
  }),
})
/** Refuses board and riser in modes that have no room for them. */
const floorFits = check({
  part: 'floor',
  name: 'isNeedHeightenOrDrawer',
  refuses: ({ info, app }, about) => !!floorFault(info, app, modeOf(about)),
  reason: ({ info, app }, about) => floorFault(info, app, modeOf(about))!,
})

// Its heads

const missingTools = ({ active, passive }: FittedHeads, about: About) =>
  toolsFor(about).filter((tool) => {
    const head = HEADS[headOf(tool)]
    const fitted = head.isActive ? active : passive
    const watts = head === HEADS.LASER && tellsLaser(modeOf(about)) ? wattsWanted(tool) : 0
    return !head.codes.includes(fitted) || (!!watts && watts !== wattsOf(fitted))
  })

const { NO_ACTIVE, NO_PASSIVE, CUT, PRESS, DISC } = HEAD_CODE
const NOTHING: readonly number[] = [NO_ACTIVE, NO_PASSIVE]
const ROTATING: readonly number[] = [HEAD_CODE.ROTATING, CUT, PRESS, DISC]

const fitted = check({
  part: 'head',
  name: 'taskCompareHead',
  refuses: async ({ driver }, about) => missingTools(await driver!.readHeads(), about).length > 0,
  reason({ info, app }, about) {
    const looks = missingTools(info, about).map((tool) => lookOf(tool, app, tellsLaser(modeOf(about))))
    const names = looks.map(({ name }) => name).join(' + ')
    return looks.every(({ isActive }) => NOTHING.includes(isActive ? info.active : info.passive))
      ? { key: 'device.nl2.no_install_header', values: { header: names } }
      : { key: 'device.nl2.not_valid_head', values: { head: names } }
  },
})
const locked = check({
  part: 'head',
  name: 'drivingLock',
  reason: 'device.nl2.driving_unlock',
  refuses: async ({ driver }, about) =>
    usesHead(about, (head) => head.isActive) && !(await driver?.readHeads())?.isLocked,
})
const recognised = check({
  part: 'head',
  name: 'calibCheckSnCode',
  reason: 'device.nl2.no_sn_code',
  refuses: async ({ driver }) => (await driver!.headRecords.identify()) === 'nameless',
})
/** Beside a bare blade nobody may work at an open machine. */
const bladeAway = check({
  part: 'head',
  name: 'checkCustomBrush',
  reason: 'device.nl2.for_you_safety',
  refuses: ({ info }, { run }) => usesOwnPen(run) && ROTATING.includes(info.active),
})
/** Refuses a blade over a screen, which it would scratch. */
const screenFree = check({
  part: 'head',
  name: 'screenHasPassive',
  refuses: async ({ driver }, about) =>
    modeOf(about) === MODE.SCREEN_PRINT && !NOTHING.includes((await driver!.readHeads()).passive),
  reason: ({ info }) => ({
    key: HEADS.BRUSH.codes.includes(info.passive)
      ? 'device.nl2.screen_tips.remove_brush'
      : 'device.nl2.screen_tips.remove_knife',
  }),
})
/** Its cable is plugged in by hand. */
const inkPlugged = check({
  part: 'head',
  name: 'checkPrint',
  reason: 'device.nl2.ensure_type_c',
  refuses: async ({ driver, info }, about) =>
    usesHead(about, (head) => head === HEADS.PRINTER) &&
    HEADS.PRINTER.codes.includes(info.active) &&
    !(await driver?.hasInkHead()),
})

/** The distance is that from the head which then works. */
const MEASURING: Readonly<Record<string, readonly (keyof typeof HEADS)[] | undefined>> = {
  [MODE.INK_PRINT]: ['PRINTER'],
  [MODE.FREE_COMBINATION]: ['PRINTER', 'LASER'],
  [MODE.BRUSH_PAINTING]: ['PRINTER', 'LASER'],
}
const measures = check({
  part: 'head',
  name: 'canMeasure',
  reason: 'device.nl2.measure_error.wrong_head',
  refuses: ({ info }, about) =>
    !(MEASURING[modeOf(about)] ?? ['LASER']).some((name) => HEADS[name].codes.includes(info.active)),
})

/** Rounded as the machine tells it: so far below zero it may stand at its origin (mm). */
const AT_ORIGIN = -0.2
const isOnAxis = (place: number, length: number) => {
  const shown = toFixedNumber(place, 1)
  return shown >= AT_ORIGIN && shown <= length
}
/** The check before it is measured what lies below the head. */
export const overBed = check({
  part: 'head',
  name: 'checkMeasureRange',
  reason: 'device.nl2.red_range_work_area',
  async refuses({ driver }) {
    const { x, y } = await driver!.headPlace()
    return !isOnAxis(x, BED_SIZE.width) || !isOnAxis(y, BED_SIZE.height)
  },
})

/** Level at which the alarm is on, however the firmware counts: from 3 for off, or from 0. */
const ALARM_LEVEL = 1

/** Fails when the machine does not take it over: nobody may believe then that it watches. */
export async function watchForFlames({ driver, update, app }: Nl3): Promise<void> {
  const values = { flameLevelHLSelect: ALARM_LEVEL }
  await driver!.configure(values, 'flameLevelHLSelect')
  update(values)
  app.showToast('app_v2_2.fire_detection_enabled', 'success')
}
const watched = flameCheck<Nl3>(({ info }) => !!info.flameLevelHLSelect, watchForFlames)

/** Reading of the heads' offsets, which may have been found anew from elsewhere. */
const calibration: Check<Nl3> = {
  name: 'calibData',
  async refuses({ driver }) {
    await driver?.headRecords.readOffsets()
    return false
  },
}

/** Refuses while the head is on its way: on a cylinder, frames and jobs begin where it stands. */
const arrived: Check<Nl3> = {
  name: 'headArrived',
  refuses: async ({ driver }) => !(await driver?.awaitHead()),
  explain: explainBy('device.auto_focus.moving'),
}

const job: readonly Check<Nl3>[] = [
  ...JOB_CHECKS,
  distanceFor('device.bz1.to_location_accurate_tip'),
  fewTasks,
  parametersSet,
  calibration,
]

/** The checks before the head drives by itself. */
export const HOMING_CHECKS: readonly Check<Nl3>[] = [there, free, key, closedBelow, covered]
const ready: readonly Check<Nl3>[] = [there, free, atHome, key, covered, closedBelow]
/** The checks before the head drives a little, and before places are marked with it. */
export const JOG_CHECKS: readonly Check<Nl3>[] = [there, free, key, covered]
export const POINT_CHECKS: readonly Check<Nl3>[] = [there, free, atHome]
/** The checks before the ink head sprays by itself. */
export const PRINT_TEST_CHECKS: readonly Check<Nl3>[] = [...ready, fitted, inkPlugged, locked]
/** The checks before the probe touches the material. */
export const MEASURE_CHECKS: readonly Check<Nl3>[] = [...ready, locked, measures]
/** The checks before the machine gets the marks by which a phone's camera is calibrated. */
export const CAMERA_CHECKS: readonly Check<Nl3>[] = [
  there,
  free,
  atHome,
  still,
  key,
  covered,
  fitted,
  locked,
  fan,
  closedBelow,
  calibrated,
]

/** The checks before the head drives out of the camera's way. */
export const MOVE_CHECKS: readonly Check<Nl3>[] = [there, free, key, covered, onBoard, atHome]
/** The checks before a head makes the marks by which it is calibrated. */
export const MARK_CHECKS: readonly Check<Nl3>[] = [
  there,
  free,
  key,
  firmwareCurrent,
  covered,
  onBoard,
  atHome,
  fitted,
  inkPlugged,
  locked,
  fan,
  recognised,
]

export const CHECKS: Model<Nl3Info, Nl3Driver>['checks'] = {
  burn: job,
  export: job,
  frame: [...FRAME_CHECKS, ...ready, screenFree, arrived],
  send: [
    there,
    watched,
    free,
    atHome,
    still,
    screenFree,
    key,
    covered,
    fitted,
    inkPlugged,
    locked,
    fan,
    floorFits,
    calibrated,
    calibration,
    bladeAway,
    arrived,
  ],
  resume: [there, key, covered, locked, fan],
  change: [there],
}
