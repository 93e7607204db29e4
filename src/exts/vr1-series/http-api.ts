import {
  ABOUT_MACHINE,
  ABOUT_WORK,
  fieldsOf,
  isOn,
  mergeAnswers,
  SYSTEM_CALLS,
  type CallTable,
} from '@lathmere/framework'
import { ALL_DELAYS, readDelays } from '../vr/light'

/** The settings that the machine keeps for its user. */
export const SETTINGS = [
  'enablePreheat',
  'workingMode',
  'homeAfterPowerOn',
  'purifierTimeout',
  'flameAlarm',
  'gapCheck',
  'beepEnable',
  'taskId',
]

const DELAYS = { url: '/peripheral/motion_control', method: 'post' } as const
/** Answers when the head has arrived, however long that takes. */
const MOVE = { method: 'post', timeout: 0 } as const
/** The way in which programs are sent: as bare text. */
const PROGRAM = { method: 'post', headers: { 'Content-Type': 'text/plain' }, timeout: 6000 } as const

/** The machine's HTTP interface. */
export const HTTP = {
  ...SYSTEM_CALLS,
  about: { list: [ABOUT_MACHINE, ABOUT_WORK], read: mergeAnswers },
  status: {
    url: '/cnc/status',
    read(reply: unknown) {
      const { mode = '', subMode = '', des = '' } = fieldsOf(reply)
      return { mode, subMode, des }
    },
  },
  parts: {
    list: [
      { url: '/peripheral/ext_purifier', read: (reply: unknown) => ({ purifierExist: !!fieldsOf(reply).exist }) },
      isOn('gap', 'isCoverOpen'),
      isOn('machine_lock', 'hasKey'),
    ],
    read: mergeAnswers,
  },
  delays: { ...DELAYS, data: { action: 'infoGet', data: ALL_DELAYS }, read: readDelays },
  setDelays: DELAYS,
  isHomed: { url: '/focus/control', ...MOVE, data: { action: 'has_homed' }, read: (reply) => !!fieldsOf(reply).state },
  height: {
    url: '/focus/control',
    ...MOVE,
    data: { action: 'coord' },
    read: (reply) => fieldsOf(reply).value as number | undefined,
  },
  focus: { url: '/focus/control', ...MOVE },
  extender: { url: '/extender/control', ...MOVE },
  frame: {
    ...PROGRAM,
    url: '/processing/upload',
    params: { gcodeType: 'frame', fileType: 'txt', autoStart: '1', loopPrint: '1' },
  },
  replaceFrame: { ...PROGRAM, url: '/processing/replace', params: { fileType: 'txt', loopPrint: '1' } },
} satisfies CallTable
