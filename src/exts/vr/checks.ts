/*
 * Decides when a machine must refuse an action and what the user is told about it. Each check
 * pairs a test of the machine's info with an explanation, and VR_CHECKS gathers the checks under
 * the action that they guard.
 */
import { PROCESSING_EVENT } from '@lathmere/common'
import {
  busy,
  connected,
  flameCheck,
  FRAME_CHECKS,
  explainBy,
  JOB_CHECKS,
  parametersSet,
  restReason,
  tellBusy,
  writeConfig,
  type Check,
  type Model,
} from '@lathmere/framework'
import type { Vr, VrInfo } from './info'
import { openFlameAlarm } from './light'
import { hasJob } from './words'

type AnyVr = Vr<any, any>

/** The user can do without the check, and then begins anew. */
export const coverClosed: Check<AnyVr> = {
  name: 'gapClose',
  // An unknown cover counts as open: with gapCheck on, undefined refuses just as true does. With
  // gapCheck off the cover doesn't matter.
  refuses: ({ info }) => !!info.gapCheck && info.isCoverOpen !== false,
  explain: (machine) =>
    machine.app.show({
      key: 'device.process.gap_check_close_tips',
      link: {
        labelI18nKey: 'device.process.go_to_close',
        onClick: () => void writeConfig(machine, { gapCheck: false }, { checks: [connected] }),
      },
    }),
}

export const keyInserted: Check<AnyVr> = {
  name: 'usbKeyLock',
  // Unlike the cover, an unknown key passes; only a reported false refuses.
  refuses: ({ info }) => info.hasKey === false,
  explain: explainBy('device.process.no_key_lock'),
}

/**
 * Here an unknown cover is not treated as open, unlike in coverClosed.
 */
export const whyResting = ({ gapCheck, isCoverOpen, hasKey }: VrInfo) => restReason(gapCheck && isCoverOpen, hasKey)

const watched = flameCheck<AnyVr>(({ info }) => !!info.flameAlarm, openFlameAlarm)

const paused: Check = {
  name: 'isPausing',
  // Turned round from what the name suggests: it refuses unless the job is paused.
  refuses: ({ info }) => info.status !== PROCESSING_EVENT.PAUSE_PROCESS,
  explain: explainBy('device.process.device_is_working'),
}

/** A frame ends for a job, and gives way to another frame. */
export const jobless: Check = {
  name: 'jobless',
  refuses: ({ info }) => hasJob(info.status),
  explain: tellBusy,
}

const JOB = [...JOB_CHECKS, parametersSet]

export const VR_CHECKS: Model<any, any>['checks'] = {
  burn: JOB,
  export: JOB,
  frame: [...FRAME_CHECKS, connected, keyInserted, jobless],
  send: [connected, jobless, watched, coverClosed, keyInserted],
  resume: [connected, coverClosed, keyInserted, paused],
  change: [connected, busy],
}
