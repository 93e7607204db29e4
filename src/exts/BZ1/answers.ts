import { ACCESSORY_FIRMWARE_ID } from '@lathmere/common'
import { knownFields, numberAfter, type FirmwareVersion } from '@lathmere/framework'
import JSON5 from 'json5'
import { flowPercent } from './air'
import type { Point, PointerWay } from './head'
import type { Bz1Info, Place } from './info'

/** All that a machine is asked when it is connected. What follows reads the answers by this order. */
export const ABOUT = [
  'M2003',
  'M2002',
  'M318',
  'M340',
  'M15',
  'M366',
  'M1109',
  'M345',
  'M99',
  'M1099',
  'M1113',
  'M25',
  'M21',
  'M7',
  'M810',
  'M2008',
  'M9009',
  'M9077',
]

/** Packages of its boards: motion, laser driver, Wi-Fi. */
export const BOARD_PACKAGES = ['lmr-tk5-0x20', 'lmr-tk5-0x21', 'lmr-tk5-0x22'] as const

/** Early laser drivers name the version of another machine. */
const WRONG_VERSION = '40.206.001.3422.01'
const RIGHT_VERSION = '40.32.001.2122.00'

type Fields = Readonly<Record<string, unknown>>

export const readPlace = (answer: string): Place => ({
  x: numberAfter('X', answer),
  y: numberAfter('Y', answer),
  z: numberAfter('Z', answer),
  u: numberAfter('U', answer),
})

const pointIn = (answer: string): Point => ({ x: numberAfter('X', answer) ?? 0, y: numberAfter('Y', answer) ?? 0 })

/** Bare, or in quotes. */
function textIn(answer: unknown): string {
  const text = String(answer ?? '')
  try {
    return String(JSON.parse(text))
  } catch {
    return text
  }
}

export function readTaskId(answer: string): string {
  const id = answer.replaceAll('"', '').trim()
  return id === 'NULL' ? '' : id
}

/** The large answer to "M2003"; silence, or one that is cut off, is an empty one. */
function readRecord(answer: string): Fields {
  try {
    const record: unknown = JSON5.parse(answer)
    return record && typeof record === 'object' ? (record as Fields) : {}
  } catch {
    return {}
  }
}

/** The keys of a record. */
export const readNetworkNames = (answer: string): string[] => Object.keys(readRecord(answer))

/** On how many risers it stands, as the machine counts them; nothing when it does not say. */
export const readRisers = (answer: string): number | undefined => numberAfter('T', String(readRecord(answer).M54 ?? ''))

/** Nothing when the machine does not say. */
export function readVersions(answer: string): FirmwareVersion[] | undefined {
  const record = readRecord(answer)
  return record.M99 ? [...boardVersions(record), ...wiredVersions(record)] : undefined
}

/** Accessories by their places in the machine's list of what is plugged in. */
const WIRED = {
  2: ACCESSORY_FIRMWARE_ID.AirPump1,
  3: ACCESSORY_FIRMWARE_ID.AirPump2,
  4: ACCESSORY_FIRMWARE_ID.ExtinguisherBoxV1_5,
}

function wiredVersions({ M1098 }: Fields): FirmwareVersion[] {
  const versions = Array.isArray(M1098) ? M1098.map(String) : []
  return Object.entries(WIRED).flatMap(([place, contentId]) => {
    const contentVersion = versions[Number(place)]
    return contentVersion ? [{ contentId, contentVersion }] : []
  })
}

function boardVersions({ M99 = '', M1199 = '', M2099 = '' }: Fields): FirmwareVersion[] {
  const versions = [M99, String(M1199).replace(WRONG_VERSION, RIGHT_VERSION), M2099]
  return BOARD_PACKAGES.map((contentId, index) => ({ contentId, contentVersion: String(versions[index]) }))
}

/** Depth of the cross's way, where the machine tells none (mm). */
const DEPTH = 55

/** A machine that was not calibrated tells zeros. */
function readCross(answer: string): PointerWay | undefined {
  const [bottomX, bottomY, topX, topY, depth] = [...'ABCDE'].map((letter) => numberAfter(letter, answer) ?? 0)
  if (!bottomX && !bottomY && !topX && !topY) return undefined
  return { bottom: { x: bottomX, y: bottomY }, top: { x: topX, y: topY }, depth: depth || DEPTH }
}

/** Reads which wired accessories are there: purifier, fire box, two air pumps, and others. */
export function readWired([, box, pump, newPump]: readonly string[]) {
  return { fireExtinguishingBox: !!box, airPump: !!pump, airPumpV2: !!newPump }
}

/** Reads what a machine tells of itself. A question without an answer leaves what was known. */
export function readInfo(answers: readonly string[]): Partial<Bz1Info> {
  const [description, ip, moveStop, flames, air, rest, cross, , , delay, probe, base, beeper, fan, task, use, flow] =
    answers
  const record = readRecord(description)
  const field = (name: string, letter: string) => numberAfter(letter, String(record[name] ?? ''))
  const flag = (value: number | undefined, wanted = 1) => (value === undefined ? undefined : value === wanted)
  const packages = boardVersions(record)
  const fanIsOn = numberAfter('N', fan)
  const known: Partial<Bz1Info> = knownFields({
    ip: textIn(ip),
    name: textIn(record.M100),
    snCode: record.M310,
    power: field('M116', 'Y'),
    version: packages[0].contentVersion,
    packages: record.M99 ? packages : undefined,
    state: field('M222', 'S'),
    gMode: field('M97', 'S'),
    fillLight: field('M13', 'A'),
    place: record.M27 ? pointIn(String(record.M27)) : undefined,
    sdCard: flag(field('M321', 'S'), 0),
    usbKey: flag(field('M345', 'S')),
    hasRiseUp: field('M54', 'T'),
    ...(Array.isArray(record.M1098) && readWired(record.M1098)),
    moveStop: flag(numberAfter('N', moveStop)),
    flameAlarm: numberAfter('A', flames),
    hasAirAssist: flag(numberAfter('A', air)),
    probeRest: rest ? pointIn(rest) : undefined,
    crossWay: readCross(cross),
    probe: probe ? pointIn(probe) : undefined,
    airAssistCloseDelay: numberAfter('T', delay),
    coverIsClose: flag(numberAfter('T', base), 0),
    floor: numberAfter('B', base),
    beeperEnable: flag(numberAfter('S', beeper)),
    smokingFan: fan ? fanIsOn !== 0 : undefined,
    purifierTimeout: numberAfter('D', fan),
    workTime: numberAfter('A', use),
    workTimes: numberAfter('B', use),
    standByTime: numberAfter('C', use),
    airflow: flow ? flowPercent(numberAfter('S', flow)) : undefined,
  })
  // A machine without a task says so, too.
  return task ? { ...known, taskId: readTaskId(task) } : known
}

/** Digits of a point that the user marks: the machine writes its fields without blanks. */
export function readMark(word: string): (Point & { index: number }) | undefined {
  const [index, x, y] = [...'SXY'].map((letter) => numberAfter(letter, word))
  return index === undefined || x === undefined || y === undefined ? undefined : { index, x, y }
}

/** Bits of the older air pump's report that stand for a fault, counted from 1. */
const PUMP_FAULTS = [1, 10, 16, 17, 19, 20]

export const pumpFaults = (bits: number): number[] => PUMP_FAULTS.filter((bit) => (bits >> (bit - 1)) & 1)
