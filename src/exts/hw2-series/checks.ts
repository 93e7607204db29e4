import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  connected,
  flameCheck,
  explainBy,
  isCurved,
  isFireRisk,
  JOB_CHECKS,
  neededField,
  parametersSet,
  perimeter,
  Refused,
  tellBusy,
  type Check,
  type Model,
} from '@lathmere/framework'
import { drawerInPlace } from './drawer'
import type { Hw2, Hw2Driver, Hw2Info } from './info'

const free: Check<Hw2> = {
  name: 'idle',
  async refuses({ driver, app }) {
    const ask = async () => driver?.isFree()
    try {
      // A weak network may swallow an answer.
      return !(await ask().catch(ask))
    } catch (error) {
      app.log.warn('the machine does not say whether it is free', error)
      app.showToast('device.process.request_status_fail', 'error')
      throw new Refused('idle')
    }
  },
  explain: tellBusy,
}
/** The machine is there, and does nothing else. */
export const ready: readonly Check<Hw2>[] = [connected, free]

/** Without its safety key a machine that has one neither burns nor lets its head go. */
const keyIn: Check<Hw2> = {
  name: 'usbKey',
  refuses: ({ info }) => info.hasKey === false,
  explain: explainBy('device.hw3.usb_key_lost'),
}
export const readyToDrive = [...ready, keyIn]

/** Refuses an open lid. A machine that doesn't answer has not said that it is closed. */
const lidClosed: Check<Hw2> = {
  name: 'gapClose',
  refuses: async ({ driver }) => !driver || driver.isLidOpen().catch(() => true),
  explain: explainBy('device.hw2.close_gap_process'),
}

/** Levels of the flame alarm; 0 is off. */
export const FLAME_ALARM = { low: 1, high: 3 }

/** Fails when the machine does not take it over: nobody may believe then that it watches. */
export async function watchForFlames(machine: Hw2): Promise<void> {
  const values = { flameLevelHLSelect: FLAME_ALARM.low }
  await machine.driver!.configure(values, 'flameLevelHLSelect')
  machine.update(values)
  machine.app.showToast('app_v2_2.fire_detection_enabled', 'success')
}

const watched = flameCheck<Hw2>(({ info }) => !!info.flameLevelHLSelect, watchForFlames)

/** Whatever watches: who burns such a job is reminded to stay with it. */
const attended: Check<Hw2> = {
  name: 'flammabilityTips',
  async refuses({ app }, { job, signal }) {
    if (!job || !isFireRisk(job)) return false
    const question = { title: 'device.hw2.fireproof_title', content: 'device.hw2.fireproof_tips' }
    const answers = { yes: 'device.hw2.ok_process', no: 'device.common.cancel' }
    return (await app.ask({ ...question, ...answers }, signal)) !== 'yes'
  },
}

/** The page says how far away its material lies. */
export const inFocus = [
  neededField('thickness', 'device.process.thickness_is_empty', (_form, mode) => mode === MODE.LASER_PLANE),
  neededField(
    'focalLength',
    'device.process.focal_length_is_empty',
    (_form, mode) => mode !== MODE.LASER_PLANE && !isCurved(mode),
  ),
]

/** Checks that what a job needs to know of the material is known. */
export const MEASURED: readonly Check[] = [...inFocus, perimeter]

const job: readonly Check<Hw2>[] = [...JOB_CHECKS, ...inFocus, ...drawerInPlace, parametersSet]

export const CHECKS: Model<Hw2Info, Hw2Driver>['checks'] = {
  burn: job,
  export: job,
  frame: [],
  send: [connected, keyIn, watched, attended, free, ...drawerInPlace, lidClosed],
  resume: [connected, keyIn, lidClosed, ...drawerInPlace],
  change: [connected],
}
