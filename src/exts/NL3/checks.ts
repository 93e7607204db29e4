import { HEAD_CODE, PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  boundary,
  connected,
  elementCount,
  flames,
  inform,
  JOB_CHECKS,
  needed,
  parametersSet,
  type Check,
  type Model,
} from '@lathmere/framework'
import { calibrated } from './head-guard'
import { HEADS } from './heads'
import type { Nl3, Nl3Driver, Nl3Info } from './info'
import { headOf } from './job/tasks'

const MOST_TASKS = 15

const distance = needed('focalLen', 'device.bz1.to_location_accurate_tip', (form) => 'focalLen' in form)
const fewTasks: Check = {
  name: 'maxTask',
  refuses: (_machine, { job }) => (job?.runs.length ?? 0) > MOST_TASKS,
  tell: inform('device.nl2.task_max_tips'),
}

const free: Check<Nl3> = {
  name: 'idle',
  refuses: async ({ driver }) => !(await driver?.isFree()),
  tell: inform('device.nl2.device_busy'),
}
/** The user is asked to have it brought there. */
const atHome: Check<Nl3> = {
  name: 'needResetHoming',
  refuses: async ({ driver }) => !!(await driver?.hasLostHome()),
}
const still: Check<Nl3> = {
  name: 'homing',
  refuses: async ({ driver }) => !!(await driver?.isHoming()),
  tell: inform('device.nl2.reset_homing'),
}
const key: Check<Nl3> = {
  name: 'usbKey',
  refuses: ({ info }) => !info.hasKey,
  tell: inform('device.nl2.use_usb_key'),
}
const covered: Check<Nl3> = {
  name: 'gap',
  refuses: ({ info }) => !info.isCovered,
  tell: inform('device.nl2.first_close_gap'),
}
const fan: Check<Nl3> = {
  name: 'isNeedSmokingFan',
  refuses: ({ info }, { run }) => !info.hasFan && !run?.programs.every((program) => headOf(program) !== 'LASER'),
  tell: inform('device.nl2.smoking_no_install'),
}

/** The laser must not shine out of the machine from below. */
const closedBelow: Check<Nl3> = {
  name: 'heightenOrDrawerCheck',
  refuses: ({ info }) => !info.hasBaseBoard && !(info.hasRiser && info.isRiserClosed),
  tell({ info, host }) {
    if (info.hasRiser) host.tell('device.nl2.no_heighten_door')
    else
      host.show({
        key: 'device.nl2.border_heighten_tip',
        type: 'info',
        values: { boardOrHeighten: host.text('device.nl2.base_board_heighten') },
      })
  },
}

const locked: Check<Nl3> = {
  name: 'drivingLock',
  refuses: async ({ driver }) => !(await driver?.readHeads())?.isLocked,
  tell: inform('device.nl2.driving_unlock'),
}

/** The distance is that from the head which then works. */
const measures: Check<Nl3> = {
  name: 'canMeasure',
  refuses: ({ info }, { page }) =>
    !HEADS[page?.mode === MODE.INK_PRINT ? 'PRINTER' : 'LASER'].codes.includes(info.active),
  tell: inform('device.nl2.measure_error.wrong_head'),
}

/** What a run needs has to be on the carriage. */
const fitted: Check<Nl3> = {
  name: 'taskCompareHead',
  async refuses({ driver, host }, { run }) {
    const { active, passive } = await driver!.readHeads()
    const missing = run?.programs
      .map((program) => HEADS[headOf(program)])
      .find(({ codes, isActive }) => !codes.includes(isActive ? active : passive))
    if (!missing) return false
    const name = host.text(missing.label)
    host.show({
      key: active === HEAD_CODE.NO_ACTIVE ? 'device.nl2.no_install_header' : 'device.nl2.not_valid_head',
      values: { header: name, head: name },
    })
    return true
  },
}

/** 0 is off. */
export const FLAME_ALARM = { low: 1, high: 3 }

/** Fails when the machine does not take it over: nobody may believe then that it watches. */
export async function watchForFlames({ driver, update, host }: Nl3): Promise<void> {
  const values = { flameLevelHLSelect: FLAME_ALARM.high }
  await driver!.configure(values, 'flameLevelHLSelect')
  update(values)
  host.tell('app_v2_2.fire_detection_enabled', 'success')
}
const watched = flames<Nl3>(({ info }) => !!info.flameLevelHLSelect, watchForFlames)

/** Where the heads work may have been found anew from elsewhere. */
const calibration: Check<Nl3> = {
  name: 'calibData',
  async refuses({ driver }) {
    await driver?.headRecords.readOffsets()
    return false
  },
}

const job: readonly Check<Nl3>[] = [...JOB_CHECKS, distance, fewTasks, parametersSet, calibration]

/** Before the head drives by itself. */
export const HOMING_CHECKS: readonly Check<Nl3>[] = [connected, free, key, closedBelow, covered]
const ready: readonly Check<Nl3>[] = [connected, free, atHome, key, covered, closedBelow]
/** Before the probe touches the material. */
export const MEASURE_CHECKS: readonly Check<Nl3>[] = [...ready, locked, measures]

export const CHECKS: Model<Nl3Info, Nl3Driver>['checks'] = {
  ...{ burn: job, export: job },
  frame: [elementCount, boundary, ...ready],
  send: [connected, watched, free, atHome, still, key, covered, fitted, locked, fan, closedBelow, calibrated],
  resume: [connected, locked, fan],
  change: [connected],
}
