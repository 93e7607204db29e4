import { pick } from 'es-toolkit'
import { ACCESSORY_FIRMWARE_ID } from '@lathmere/common'
import {
  ABOUT_MACHINE,
  ABOUT_WORK,
  fieldsOf,
  FIRMWARE_CALLS,
  isOn,
  PARTS_PORT,
  mergeAnswers,
  SYSTEM_CALLS,
  versionOf,
  type Call,
  type CallTable,
  type FirmwareVersion,
} from '@lathmere/framework'
import { readOffset } from './offsets'

/** The id of the firmware in the maker's cloud. */
export const FIRMWARE_ID = 'lmr-nl3-firmware'
const { AirPump1, AirPump2, ExtinguisherBoxV1_5 } = ACCESSORY_FIRMWARE_ID
/** Accessories by the machine's names for their firmware. */
const PARTS: Readonly<Record<string, string | undefined>> = {
  airassist_app: AirPump1,
  airassistV2_app: AirPump2,
  firebox_esp32_app: ExtinguisherBoxV1_5,
}

/** The longest time of a drive across the bed. */
const DRIVE_LIMIT = 30_000

/** Bare text; the machine does at once what it holds. */
const PROGRAM = {
  url: '/processing/upload',
  port: PARTS_PORT,
  method: 'post',
  timeout: 0,
  headers: { 'Content-Type': 'text/plain' },
} as const

/** Request to a part of the machine. */
const askPart = (part: string, action: string) =>
  ({ url: `/peripheral/${part}`, method: 'post', data: { action }, timeout: 6000 }) as const

/** Request for the state of a part that is on or off. */
const state = (part: string, field: string): Call => ({ ...askPart(part, 'get'), read: isOn(part, field).read })

/** A reply that refuses comes as a whole here, and tells nothing of the machine. */
const mergeTaken = (answers: readonly unknown[]) => mergeAnswers(answers.filter((answer) => !fieldsOf(answer).code))

/** Counters of how often each head was fitted. */
const HEAD_COUNTS = [
  'hotPlugNumLaser10W',
  'hotPlugNumLaser20W',
  'hotPlugNumDrivingKnife',
  'hotPlugNumDrivedKnife',
  'hotPlugNumDrivedBrush',
  'hotPlugNumInkjetPrinter',
]

/** The machine's HTTP interface. */
export const HTTP = {
  ...SYSTEM_CALLS,
  ...FIRMWARE_CALLS,
  announceFirmware: { ...SYSTEM_CALLS.announceFirmware, params: { force_upgrade: '1', machine_type: 'QBT' } },
  /** Asks for the version of its own package, and of those for what is plugged into it. */
  version: {
    ...SYSTEM_CALLS.version,
    read(reply: unknown): FirmwareVersion[] {
      const { accessories, ...own } = fieldsOf(reply)
      const parts = Object.entries(fieldsOf(accessories)).flatMap(([name, contentVersion]) => {
        const contentId = PARTS[name]
        return contentId && contentVersion ? [{ contentId, contentVersion }] : []
      })
      return [{ contentId: FIRMWARE_ID, contentVersion: versionOf(own) }, ...parts]
    },
  },
  about: { list: [ABOUT_MACHINE, ABOUT_WORK], read: mergeTaken },
  headCounts: { url: ABOUT_WORK.url, read: (reply: unknown) => pick(fieldsOf(reply), HEAD_COUNTS) },
  /** State of all parts: fitted, closed, plugged in. */
  parts: {
    timeout: 6000,
    list: [
      {
        url: '/peripheral/heighten',
        method: 'post',
        params: { action: 'get' },
        read(reply: unknown) {
          const { state, door } = fieldsOf(reply)
          return { hasRiser: state === 'on', isRiserClosed: door === 'on' }
        },
      },
      state('gap', 'isCovered'),
      state('machine_lock', 'hasKey'),
      state('drawer', 'hasBaseBoard'),
      state('ext_purifier', 'hasPurifier'),
      { ...isOn('airassist', 'hasAirPump'), params: { action: 'get' } },
      { ...askPart('smoking_fan', 'get'), read: (reply: unknown) => ({ hasFan: !!fieldsOf(reply).exist }) },
    ],
    read: mergeAnswers,
  },
  /** Codes of the heads on its carriage, and whether the lever of the active one is closed. */
  heads: {
    ...askPart('workhead_ID', 'get'),
    read(reply: unknown) {
      const { driving, drived, drivingLock } = fieldsOf(reply)
      return { active: Number(driving) || 0, passive: Number(drived) || 0, isLocked: Number(drivingLock) === 1 }
    },
  },
  /** Tool in the rotating head. */
  rotatingTool: {
    ...askPart('knife_head', 'get_sync'),
    timeout: 20_000,
    read: (reply: unknown) => Number(fieldsOf(reply).driving) || 0,
  },
  /** Whether the ink head answers: its cable is plugged in by hand. */
  hasInkHead: { ...askPart('inkjet_printer', 'get'), read: (reply: unknown) => !!fieldsOf(reply).exist },
  /** Commands for the test of its nozzles. */
  prepareInk: askPart('inkjet_printer', 'spit_enter'),
  sprayInk: askPart('inkjet_printer', 'spit'),
  endInkTest: askPart('inkjet_printer', 'spit_exit'),
  lowerInkHead: { ...askPart('laser_head', 'go_to_bltouch'), data: { action: 'go_to_bltouch', waitTime: 5000 } },
  isHoming: { ...askPart('laser_head', 'is_homeing'), read: (reply: unknown) => Number(fieldsOf(reply).state) === 1 },
  /** Whether it was kept from finding its reference position. */
  hasLostHome: {
    ...askPart('laser_head', 'getResetInterrupt'),
    read: (reply: unknown) => !!Number(fieldsOf(reply).resetinterrupt),
  },
  findHome: { ...askPart('laser_head', 'go_home'), timeout: 0 },
  /** Takes a place on the axes, in millimetres; after a line with "G91", a way. */
  driveHead: { ...askPart('laser_head', 'go_to'), data: { action: 'go_to', waitTime: DRIVE_LIMIT }, timeout: 0 },
  /** Takes a line of a program. */
  obey: { url: '/cnc/cmd' },
  headPlace: {
    url: '/peripheral/position',
    method: 'post',
    data: { aix: 'all', datatype: 'absolute' },
    timeout: 6000,
    read(reply: unknown) {
      const { X, Y, Z } = fieldsOf(reply)
      return { x: Number(X) || 0, y: Number(Y) || 0, z: Number(Z) }
    },
  },
  /** Has the machine report where its head is, from then on. */
  followHead: {
    url: '/peripheral/position',
    method: 'post',
    data: { aix: 'auto_open', datatype: 'absolute', interval: '500' },
  },
  /** Has its button tell a place, and start nothing. */
  listenToButton: { url: '/peripheral/calibrate_area', method: 'post', data: { action: 'enter' } },
  freeButton: { url: '/peripheral/calibrate_area', method: 'post', data: { action: 'exit' } },
  /** 1 and 2 are a machine that is tilted or moved. */
  attitude: { ...askPart('attitude', 'get'), read: (reply: unknown) => Number(fieldsOf(reply).attitudeState) || 0 },
  /** Tenths of a millimetre; an error is 4 for too low, 7 for too high, and 6 when the machine broke off. */
  measure: {
    ...askPart('workhead_ZHeight', 'get'),
    timeout: 15_000,
    read(reply: unknown) {
      const { value, error } = fieldsOf(reply)
      return { value: value === '' || value === null ? NaN : Number(value), error: Number(error) || 0 }
    },
  },
  /** Names the tool of the next single program. */
  useTool: { url: '/setprintToolType' },
  /** Asks for the serial number of a head that it holds, by its kind. */
  serialNumber: {
    ...askPart('crossred_Offset', 'getSN'),
    data: { action: 'getSN', sn: '' },
    read: (reply: unknown) => String(fieldsOf(reply).sn || ''),
  },
  /** Offset at which heads of a kind were found to work; nothing when that was never looked for. */
  offset: { ...askPart('crossred_Offset', 'get'), read: (reply: unknown) => readOffset(String(fieldsOf(reply).value)) },
  keepOffset: askPart('crossred_Offset', 'set'),
  frame: { ...PROGRAM, params: { gcodeType: 'frame', fileType: 'txt', zip: 'false' } },
  /** Takes a frame as a job of the tool that was named before. */
  frameAsJob: { ...PROGRAM, params: { gcodeType: 'processing', fileType: 'txt', zip: 'false' } },
} satisfies CallTable

/** Address for the zip of a job; some jobs may be done under an open lid. */
export const packageAddress = (taskId: string | undefined, isOpen: boolean): string =>
  `/processing/upload?${new URLSearchParams({
    ...(taskId && { taskId }),
    ...(isOpen && { canOpenGap: 'true' }),
    gcodeType: 'combine',
    fileType: 'normal',
    operate: 'normal',
  })}`
