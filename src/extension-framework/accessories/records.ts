import { ACCESSORY_FIRMWARE_ID, boardOf } from '@/common/accessory-boards'
import { STATUS_IMAGES } from '../assets/status-images'
import type { Alarm } from '../machine/model'

export type AccessoryKind = 'fan' | 'purifier'

/** An accessory as the dongle lists it. */
export interface ListedAccessory {
  readonly id: string
  readonly kind: AccessoryKind
  readonly isConnected: boolean
  /** Its place in the list. */
  readonly sort: number
}

/** Properties that fans and purifiers have in common. */
interface Ventilator extends ListedAccessory {
  readonly serialNumber?: string
  readonly version?: string
  /** 0 is off, 4 the strongest. */
  readonly gear?: number
}

export interface Fan extends Ventilator {
  /** The job decides; not known until it has said so. */
  readonly isAutomatic?: boolean
  /** Whether it runs one gear lower when it is automatic. Only the application knows it. */
  readonly isQuiet?: boolean
  readonly hasBuzzer?: boolean
}

export interface Purifier extends Ventilator {
  /** Percent that is left of each filter; -1 for one that is missing. */
  readonly lives?: readonly number[]
}

/** Accessories in a machine's info: one of each kind, once it was linked. */
export interface AccessoryInfo {
  readonly fan?: Fan
  readonly purifier?: Purifier
  /** Seconds for which they go on after a job. */
  readonly purifierTimeout?: number
  /** The gears that the material of the last job wants. */
  readonly materialGears?: Readonly<Partial<Record<AccessoryKind, number>>>
}

/** The purifier's gear when the job decides. */
export const AUTOMATIC_GEAR = 5

export const FILTERS = [
  'device.plugin.preFilterLife',
  'device.plugin.mediumFilterLife',
  'device.plugin.activatedCarbonLife',
  'device.plugin.carbonClothLife',
  'device.plugin.highEfficiencyFilterLife',
]
/** Percent. */
export const WORN_PERCENT = 10
/** A filter that is missing is not worn. */
export const isWorn = (life: number): boolean => life >= 0 && life <= WORN_PERCENT

export const BOARDS = {
  fan: boardOf(ACCESSORY_FIRMWARE_ID.DuctFan),
  purifier: boardOf(ACCESSORY_FIRMWARE_ID.BigPurifier),
}

export const PICTURES: Record<AccessoryKind, string> = {
  fan: STATUS_IMAGES.ductedFan,
  purifier: STATUS_IMAGES.largePurifier,
}

const NAMES: Record<AccessoryKind, string> = {
  fan: 'device.plugin.fanName',
  purifier: 'device.plugin.purifierName',
}
const LAST_CHARACTERS = 6

/** Its name as a text key with a value: those of one kind differ by the end of their address. */
export const nameOf = ({ kind, id }: Pick<ListedAccessory, 'kind' | 'id'>) =>
  [NAMES[kind], { mask: id.slice(-LAST_CHARACTERS).replaceAll(':', '') }] as const

/** The accessories that a machine is linked to, in the order of the dongle. */
export const linkedAccessories = ({ fan, purifier }: AccessoryInfo): (Fan | Purifier)[] =>
  [fan, purifier].flatMap((part) => (part?.isConnected ? part : [])).sort((a, b) => a.sort - b.sort)

// What accessories answer

/** Product codes begin with the type of the main board. */
const KINDS = (Object.keys(BOARDS) as AccessoryKind[]).map((kind) => [hexOf(BOARDS[kind].type), kind] as const)
const SHORTEST_CODE = 5

function hexOf(type: number): string {
  return type.toString(16)
}

/** Entries like "0,AA:BB:CC:DD:EE:01,4601AB,1". Of several purifiers the connected one counts, which comes last. */
export function readList(text: string): ListedAccessory[] {
  const listed = text.split(';').flatMap((entry, sort): ListedAccessory[] => {
    const [, id, code = '', status] = entry.split(',')
    const kind = code.length >= SHORTEST_CODE && KINDS.find(([type]) => code.startsWith(type))?.[1]
    return kind ? [{ id, kind, isConnected: status === '1', sort }] : []
  })
  const purifiers = listed.filter(({ kind }) => kind === 'purifier')
  const purifier = purifiers.findLast(({ isConnected }) => isConnected) ?? purifiers[0]
  return [...listed.filter(({ kind }) => kind === 'fan'), ...(purifier ? [purifier] : [])]
}

/** The number behind a letter, the first that has one. */
export function numberAfter(letter: string, text: string): number | undefined {
  const found = new RegExp(`${letter}(-?\\d*\\.?\\d+)`).exec(text)
  return found ? Number(found[1]) : undefined
}

const versionIn = (words: readonly string[]) => words.slice(0, 2).join(' ').trim()
const serialNumberIn = (text: string) => /E:"([^"]+)"/.exec(text)?.[1]
const livesIn = (words: readonly string[]) => words.map((word) => parseInt(word.slice(1), 10))

/** Control states in a fan's answer. */
const OFF = 2
const AUTOMATIC = 4

/** "V40.213.009 4622 A2 C3 Z1 E:"FAN0001"" */
export function readFan(text: string): Partial<Fan> {
  const control = numberAfter('C', text)
  return {
    version: versionIn(text.split(' ')),
    serialNumber: serialNumberIn(text),
    isAutomatic: control === undefined ? undefined : control === AUTOMATIC,
    hasBuzzer: numberAfter('Z', text) === 1,
    // Under automatic control the gear is the job's: the user's own one stays.
    ...(control !== AUTOMATIC && { gear: control === OFF ? 0 : numberAfter('A', text) }),
  }
}

function purifierGear(word = ''): number | undefined {
  if (word.includes('C')) return AUTOMATIC_GEAR
  return numberAfter('A', word)
}

/** "V40.212.004 4528 A3 H95 L80 L70 L60 L50 S0 E:"KT200001"" */
export function readPurifier(text: string): Partial<Purifier> {
  const words = text.split(' ')
  const gear = words[2]?.includes('D') ? 0 : purifierGear(words[2])
  // The last two are its state and its serial number; before the filters another state may stand.
  const lives = livesIn(words.slice(words[3]?.includes('H') ? 3 : 4, -2))
  return { version: versionIn(words), serialNumber: serialNumberIn(text), gear, lives }
}

/** What it says unasked: "M9039 A3 H95 L80 L70 L60 L50 S0". */
export function readPurifierReport(line: string) {
  const words = line.split(' ')
  return {
    gear: purifierGear(words[1]),
    lives: livesIn(words.slice(words[2]?.includes('H') ? 2 : 3, -1)),
    faults: words.includes('S3') ? ['S1', 'S2'] : ['S1', 'S2', 'S4'].filter((word) => words.includes(word)).slice(0, 1),
  }
}

// What can be wrong with them

const alarm = (code: string, msg: string, img: string, more: Partial<Alarm> = {}): Alarm => ({
  code,
  msg,
  img,
  canBeIgnored: false,
  helpPage: '',
  confirmLabelKey: 'device.flame_alarm.false_detected.positive_text',
  ...more,
})
/** During a job: it can be paused, or go on. */
const WHILE_WORKING = {
  confirmLabelKey: 'device.plugin.pauseProcessing',
  cancelLabelKey: 'device.plugin.doNotProcess',
  canBeClosed: true,
}

const ALARMS = [
  alarm('M9064 S1-1', 'device.plugin.error.m9064_s1-1', STATUS_IMAGES.fanError),
  alarm('M9064 S1-2', 'device.plugin.error.m9064_s1-2', STATUS_IMAGES.fanError, WHILE_WORKING),
  alarm('M9064 S4-1', 'device.plugin.error.m9064_s4-1', STATUS_IMAGES.abnormalFilter),
  alarm('M9064 S4-2', 'device.plugin.error.m9064_s4-2', STATUS_IMAGES.abnormalFilter, WHILE_WORKING),
  alarm('M9039 S1', 'device.plugin.error.m9039_s1', STATUS_IMAGES.large_purifier_gap_open),
  alarm('M9039 S2', 'device.plugin.error.m9039_s2', STATUS_IMAGES.large_purifier_error),
  alarm('M9039 S4', 'device.plugin.error.m9039_s4', STATUS_IMAGES.large_purifier_error),
]

/** Faults without an entry are nobody's business. */
export const accessoryAlarm = (code: string): Alarm | undefined => ALARMS.find((one) => one.code === code)
