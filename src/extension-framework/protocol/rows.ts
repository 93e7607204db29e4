import { toFixedNumber } from '@/common/numbers'
import type { FirmwareCalls } from '../firmware/rules'
import type { Answer, Call, Calls, CallTable, Request } from '../machine/link'
import { reportOf } from './reports'

type Fields = Record<string, Answer>

/** A request that failed, or a reply that is no JSON, says nothing. */
export const fieldsOf = (reply: unknown): Fields =>
  reply && typeof reply === 'object' && !(reply instanceof Error) ? (reply as Fields) : {}

/** A part that did not answer must not wipe out what is known of it. */
export const knownFields = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== ''))

/** Joins the answers of rows that ask several things at once into one record, the later over the earlier. */
export const mergeAnswers = (answers: readonly unknown[]): Fields =>
  Object.assign({}, ...answers.map((answer) => knownFields(fieldsOf(answer))))

/** A question to a machine, and what its answer tells; left out where nobody reads that. */
export type Inquiry<Asked, Told, Facts> = readonly [ask: Asked, read?: (answer: Told) => Facts]

/** Has each answer read by the reader of its own question, and joins what they tell. */
export const readEach = <Told, Facts extends object>(
  questions: readonly Inquiry<unknown, Told, Facts>[],
  answers: readonly Told[],
): Facts => Object.assign({}, ...questions.map(([, read], index) => read?.(answers[index])))

export const versionOf = ({ package_version, master_h3_laserservice }: Fields): string =>
  package_version || master_h3_laserservice || ''

/** Asks a machine who it is. */
export const ABOUT_MACHINE = {
  url: '/device/machineInfo',
  read(reply: unknown) {
    const { deviceName, sn, mac, machineType, machineSubType, firmware, ip, laserPower: power } = fieldsOf(reply)
    const addresses = fieldsOf(ip)
    return {
      name: deviceName,
      snCode: sn,
      version: versionOf(fieldsOf(firmware)),
      mac,
      machineType,
      machineSubType,
      ip: addresses['wlan0-ip'],
      usbIp: addresses['usb0-ip'],
      ethIp: addresses['eth0-0-ip'],
      // With two light sources the stronger one comes first; an empty list is a head that it does not recognise.
      power: Array.isArray(power) ? power.length && [...power].sort((a, b) => b - a) : power,
    }
  },
} satisfies Call

const hours = (seconds: unknown) => toFixedNumber((Number(seconds) || 0) / 3600, 1)

/** Calls for the hours and jobs that it has worked. */
export const ABOUT_WORK = {
  url: '/device/workingInfo',
  read(reply: unknown) {
    const { timeModeWorking, timeSystemWork, numOfflineWorking, numOnlineWorking } = fieldsOf(reply)
    const workTimes = (Number(numOfflineWorking) || 0) + (Number(numOnlineWorking) || 0)
    return { workTime: hours(timeModeWorking), standByTime: hours(timeSystemWork), workTimes }
  },
} satisfies Call

/** Whether a part of the machine reports "on", as a field of this name. */
export const isOn = (part: string, field: string) =>
  ({
    url: `/peripheral/${part}`,
    read: (reply: unknown): Fields => ({ [field]: fieldsOf(reply).state === 'on' }),
  }) satisfies Call

const USER = { alias: 'config', type: 'user' }

/** Strongest first, each name once. */
function readNetworks(reply: unknown): string[] {
  const networks: Fields[] = Array.isArray(reply) ? [...reply] : []
  return [...new Set(networks.sort((a, b) => b.level - a.level).map(({ ssid }) => ssid))]
}

/** Port of the machine's own installer. */
export const INSTALLER_PORT = 8087

/** Calls that the larger machines, which run a system of their own, have in common. */
export const SYSTEM_CALLS = {
  rename: { url: '/device/machineInfo', method: 'post' },
  /** Takes `kv`, a list of names. */
  getConfigs: { url: '/config/get', method: 'post', data: USER, read: fieldsOf },
  /** Takes `kv`, the new values by their names. */
  setConfigs: { url: '/config/set', method: 'post', data: USER },
  runningStatus: {
    url: '/device/runningStatus',
    read(reply: unknown) {
      const { curMode, curAlarmInfo } = fieldsOf(reply)
      const { mode = '', subMode = '' }: Fields = fieldsOf(curMode)
      const { alarm } = fieldsOf(curAlarmInfo)
      return { mode, subMode, alarms: Array.isArray(alarm) ? alarm.map(reportOf) : [] }
    },
  },
  stop: { url: '/processing/stop' },
  pause: { url: '/processing/pause' },
  secondsUsed: { url: '/processing/progress', read: (reply: unknown) => Number(fieldsOf(reply).time) || 0 },
  listNetworks: { url: '/net/get_ap_list', read: readNetworks },
  log: { url: '/dev/log', responseType: 'arraybuffer', timeout: 0, read: (reply: ArrayBuffer) => reply },
  version: {
    url: '/system',
    params: { action: 'version_v2' },
    read: (reply: unknown) => versionOf(fieldsOf(reply)),
  },
  /** Announces firmware. Some machines want to know the type for which it is. */
  announceFirmware: { url: '/upgrade_version', port: INSTALLER_PORT, params: { force_upgrade: '1' } },
  install: { url: '/package', port: INSTALLER_PORT, method: 'post', params: { action: 'burn' }, timeout: 0 },
} satisfies CallTable

/** Whether a machine has answered that it doesn't take something; silence is no refusal. */
export const isRefusal = (error: unknown): boolean => {
  const { code, response } = error as { code?: unknown; response?: unknown }
  return typeof code === 'number' || !!response
}

/** Reads settings. Firmware that lacks one of them refuses all, and is asked for each by itself. */
export async function readSettings<Settings extends object>(
  { getConfigs }: { getConfigs(request: Request): Promise<Settings> },
  names: readonly string[],
): Promise<Partial<Settings>> {
  const read = (kv: readonly string[]) => getConfigs({ data: { kv } })
  try {
    return await read(names)
  } catch (error) {
    if (!isRefusal(error)) throw error
    return mergeAnswers(await Promise.all(names.map((name) => read([name]).catch(() => ({}))))) as Partial<Settings>
  }
}

/** The port for what came later than the rest. */
export const PARTS_PORT = 8080

/** The calls of machines that pass firmware on to their accessories. */
export const FIRMWARE_CALLS = {
  announceFirmware: SYSTEM_CALLS.announceFirmware,
  install: SYSTEM_CALLS.install,
  takeAccessoryFirmware: {
    url: '/upload',
    port: PARTS_PORT,
    method: 'post',
    timeout: 0,
    headers: { 'Content-Type': 'multipart/form-data' },
  },
  passFirmwareOn: { url: '/parts', port: PARTS_PORT, timeout: 600_000 },
  firmwareProgress: { url: '/partsProgress', port: PARTS_PORT, timeout: 3000 },
} satisfies CallTable

export const firmwareCalls = (calls: Calls<typeof FIRMWARE_CALLS>): FirmwareCalls => ({
  updateFirmwareHandshake: () => calls.announceFirmware(),
  updateFirmware: calls.install,
  uploadAccessoryFirmware: calls.takeAccessoryFirmware,
  updateAccessoryFirmware: calls.passFirmwareOn,
  updateFirmWareProgress: () => calls.firmwareProgress(),
})

/** Where jobs are sent. Machines that know the ids of jobs are told this one's. */
export const jobAddress = (taskId?: string): string =>
  `/processing/upload?${new URLSearchParams({ gcodeType: 'processing', fileType: 'txt', ...(taskId && { taskId }) })}`
