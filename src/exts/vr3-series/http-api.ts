import {
  fieldsOf,
  mergeAnswers,
  ABOUT_MACHINE,
  SYSTEM_CALLS,
  reportOf,
  type Call,
  type CallTable,
} from '@lathmere/framework'
import { ALL_DELAYS, readDelays } from '../vr/light'
import { beltRate } from './conveyor'
import type { Vr3Info } from './info'

/** The settings that the machine keeps for its user. */
export const SETTINGS = [
  'workingMode',
  'gapCheck',
  'beepEnable',
  'flameAlarm',
  'flameLevelHLSelect',
  'fillLightBrightness',
  'purifierTimeout',
  'purifierBeepEnable',
  'taskId',
  'ConveyorURate',
  'ConveyorAngleCompensate',
  'zMoveSpeed',
  'globalOffsetZ',
  'laserOffsetRed',
  'laserOffsetBlue',
  'secondOffsetFlag',
  'focusPower',
  'zPositionSecondCompensate',
  'flameAlarmRecord',
  'fireboxV1_5Used',
  'gapCheckWithKey',
  'enablePreheat',
]

/** Reads the settings that the machine keeps; those of the belt have a form of their own. */
function settingsOf(reply: unknown): Partial<Vr3Info> {
  const { ConveyorURate, ConveyorAngleCompensate, ...settings } = fieldsOf(reply)
  return {
    ...settings,
    ...(ConveyorURate !== undefined && { ConveyorURate: beltRate(ConveyorURate) }),
    ...(ConveyorAngleCompensate !== undefined && { ConveyorAngleCompensate: Number(ConveyorAngleCompensate) || 0 }),
  }
}

const part = (type: string, read: (state: ReturnType<typeof fieldsOf>) => object): Call => ({
  url: '/peripheral/param',
  data: { type, param: ['state'] },
  read: (reply: unknown) => read(fieldsOf(reply)),
})

const FILE = { url: '/upload/file', method: 'post' } as const
/** The way in which programs are sent: as bare text. */
const PROGRAM = { ...FILE, headers: { 'Content-Type': 'text/plain' }, timeout: 6000 } as const
const FRAME = { gcodeType: 'frame', autoStart: '1', loopPrint: '1' }
const STATE = { url: '/processing/state', method: 'put' } as const
const UPGRADE = { url: '/device/upgrade-mode', method: 'put' } as const
const USER = { alias: 'config', type: 'user' }

/** The machine's HTTP interface. */
export const HTTP = {
  about: ABOUT_MACHINE,
  status: {
    url: '/device/runtime-infos',
    read(reply: unknown) {
      const { mode = '', subMode = '', desc: des = '' } = fieldsOf(fieldsOf(reply).curMode)
      return { mode, subMode, des }
    },
  },
  changeMachine: { url: '/device/machineInfo', method: 'put' },
  getConfigs: { url: '/device/configs', data: USER, read: settingsOf },
  setConfigs: { url: '/device/configs', method: 'put', data: USER },
  parts: {
    list: [
      part('ext_purifier', ({ exist }) => ({ purifierExist: !!exist })),
      part('gap', ({ state }) => ({ isCoverOpen: state && state === 'on' })),
      part('machine_lock', ({ state }) => ({ hasKey: state && state === 'on' })),
    ],
    read: mergeAnswers,
  },
  delays: { url: '/motion_control/paramter', data: { param_arr: ALL_DELAYS }, read: readDelays },
  setDelays: { url: '/motion_control/paramter', method: 'put' },
  alarms: {
    url: '/device/alarms',
    read(reply: unknown) {
      const { alarm } = fieldsOf(reply)
      return Array.isArray(alarm) ? alarm.map(reportOf) : []
    },
  },

  storeFrame: { ...PROGRAM, params: { fileType: '1', fileName: 'tmpFrame.gcode' } },
  storeNextFrame: { ...PROGRAM, params: { fileType: '1', fileName: 'tmpFrameNew.gcode' } },
  frame: { url: '/processing/upload/config', method: 'put', data: FRAME },
  replaceFrame: { url: '/processing/frame/replace', method: 'put', data: { ...FRAME, loopPrint: 1 } },
  takeJob: {
    url: '/processing/upload/config',
    method: 'put',
    data: { gcodeType: 'processing', fileType: 'qf', autoStart: 0 },
  },
  keepJob: { url: '/file-backups', method: 'post', data: { filetype: 'qf' } },
  stop: { ...STATE, params: { action: 'stop' } },
  pause: { ...STATE, params: { action: 'pause' } },
  secondsUsed: SYSTEM_CALLS.secondsUsed,

  switchMode: { url: '/device/mode', method: 'put' },
  moveHead: { url: '/laser-head/focus/control', method: 'post', params: { action: 'goTo' }, timeout: 60_000 },
  stopHead: { url: '/laser-head/focus/control', method: 'post', params: { action: 'stop' } },
  height: {
    url: '/laser-head/focus/parameter',
    params: { action: 'coord' },
    read: (reply: unknown) => Number(fieldsOf(reply).value) || 0,
  },
  command: { url: '/cnc/cmd', method: 'post' },
  setExposure: { url: '/camera/exposure', method: 'put', data: { stream: 0, value: 0 } },
  setLight: { url: '/peripheral/param', method: 'put' },
  photo: {
    url: '/download/bin',
    params: { binType: '1' },
    responseType: 'arraybuffer',
    read: (reply: ArrayBuffer) => new Blob([reply]),
  },
  photoGrid: {
    url: '/download/file',
    params: { filetype: '3' },
    read: (reply: unknown) => (typeof reply === 'string' ? reply : JSON.stringify(reply)),
  },

  flameName: { url: '/camera/fire-record', read: (reply: unknown) => String(fieldsOf(reply).filename ?? '') },
  flamePhoto: {
    url: '/download/file',
    params: { filetype: '1' },
    responseType: 'arraybuffer',
    read: (reply: ArrayBuffer) => reply,
  },
  forgetFlame: { url: '/camera/fire-record', method: 'post' },
  hasLostJob: { url: '/processing/powerResume', read: (reply: unknown) => fieldsOf(reply).status === true },
  settleLostJob: { url: '/processing/powerResume', method: 'put' },

  listNetworks: { ...SYSTEM_CALLS.listNetworks, url: '/wifi/ap-list' },
  log: { ...SYSTEM_CALLS.log, url: '/device/operate-log' },
  announceFirmware: { ...UPGRADE, params: { mode: 'ready' }, data: { force_upgrade: 1 } },
  takeFirmware: { ...FILE, params: { fileType: '2', fileName: '/mmcblk0p13/package.img' }, timeout: 0 },
  burnFirmware: { ...UPGRADE, params: { mode: 'upgrade' }, data: { action: 'burn', pellary: 1 }, timeout: 30_000 },
} satisfies CallTable

/** Address for a packed job. */
export const JOB_ADDRESS = '/upload/file?filename=tmp.qf&fileType=1'
/** Address for a bare program. */
export const PROGRAM_ADDRESS = '/upload/file?filename=tmp.gcode&fileType=1'
