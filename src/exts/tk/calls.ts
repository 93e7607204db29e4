import {
  LOCATE_MODE,
  fieldsOf,
  knownFields,
  mergeAnswers,
  readEach,
  type Call,
  type CallTable,
  type Inquiry,
} from '@lathmere/framework'
import type { TkInfo } from './info'
import { RED_DOT_HEAD } from './process-settings'

type Reply = Record<string, any>

const system = (action: string) => ({ url: '/system', params: { action } })

/** Answers whether a flag of the machine is "0"; a machine without the flag counts as such. */
const isZero = (field: string) => (reply: unknown) => {
  if (!reply || typeof reply !== 'object') throw new Error(`no answer about ${field}`)
  return ((reply as Reply)[field] ?? '0') === '0'
}

function known(fields: Reply): Partial<TkInfo> {
  const found = knownFields(fields)
  return found.power === RED_DOT_HEAD ? { ...found, gMode: LOCATE_MODE.RED_CROSS } : found
}

/** Requests for the machine's description. One that is silent about a setting has the usual one. */
const REQUESTS: readonly Inquiry<Call, Reply, Partial<TkInfo>>[] = [
  [system('get_dev_name'), ({ name }) => ({ name })],
  [system('version'), ({ sn: snCode, version }) => ({ snCode, version })],
  [{ url: '/getlaserpowertype' }, ({ power }) => ({ power })],
  [system('dotMode'), ({ dotMode: gMode }) => ({ gMode })],
  [system('offset'), ({ x, y }) => ({ redCrossOffsetX: x ?? 0, redCrossOffsetY: y ?? 0 })],
  [
    { url: '/peripherystatus' },
    ({ flameAlarmSensitivity, movingStopFlag, limitStopFlag }) => ({
      flameAlarmSensitivity: flameAlarmSensitivity ?? 2,
      moveStop: movingStopFlag ?? 0,
      limitSwitch: limitStopFlag ?? 0,
    }),
  ],
]

const FORM = { 'Content-Type': 'multipart/form-data' }

const asForm = (field: string, content: BlobPart, type: string): FormData => {
  const form = new FormData()
  form.append(field, new Blob([content], { type }), field)
  return form
}

const isOk = (word: unknown) => String(word).trim().toLowerCase() === 'ok'

/** The machines' HTTP interface. */
export const HTTP = {
  about: {
    timeout: 6000,
    list: REQUESTS.map(([request]) => request),
    read: (replies: unknown[]) => known(readEach(REQUESTS, replies.map(fieldsOf))),
  },
  pointer: {
    timeout: 5000,
    list: [system('dotMode'), system('offset')],
    read(replies: unknown[]): Partial<TkInfo> {
      const { dotMode, x, y }: Reply = mergeAnswers(replies)
      return knownFields({ gMode: dotMode, redCrossOffsetX: x, redCrossOffsetY: y })
    },
  },
  version: { ...system('version'), read: (reply: unknown): string => fieldsOf(reply).version },
  isIdle: { ...system('get_working_sta'), timeout: 5000, read: isZero('working') },
  hasKey: { ...system('usb_key_sta'), timeout: 5000, read: isZero('usb_key_sta') },
  flameAlarm: {
    url: '/peripherystatus',
    read(reply: unknown): Partial<TkInfo> {
      const { flameAlarmSensitivity } = fieldsOf(reply)
      return knownFields({ flameAlarmSensitivity })
    },
  },
  hasCard: { url: '/peripherystatus', read: (reply: unknown) => fieldsOf(reply).sdCard === 1 },
  rename: system('set_dev_name'),
  /** Sends one command. */
  say: { url: '/cmd' },
  /** Sends several lines, which are carried out one after the other. */
  run: { url: '/cmd', method: 'post', headers: { 'Content-Type': 'text/plain' } },
  frame: {
    url: '/cnc/data?filetype=0',
    method: 'post',
    headers: FORM,
    timeout: 0,
    write: (program: string) => asForm('tmp.gcode', program, 'text/plain'),
    read: (reply: unknown) => fieldsOf(reply).result === 'ok',
  },
  pause: { url: '/cnc/data', params: { action: 'pause' } },
  stop: { url: '/cnc/data', params: { action: 'stop' }, timeout: 5000 },
  updateFirmware: {
    url: '/upgrade',
    method: 'post',
    headers: FORM,
    timeout: 0,
    write: (firmware: BlobPart) => asForm('file', firmware, 'application/macbinary'),
    read: (reply: unknown) => isOk(reply) || isOk(fieldsOf(reply).result),
  },
} satisfies CallTable

/** Whether a flag such as "S0" is down; a machine that gives no such answer counts so too. */
const isDown = (letter: string) => (answer?: string) => !answer?.includes(letter) || answer === `${letter}0`

const numberAfter = (letter: string) => (answer: string) => Number(answer.replace(letter, ''))
const asText = (answer: string) => answer
const offsetPart = (index: number, letter: string) => (answer: string) =>
  Number(answer.split(' ')[index]?.replace(letter, '') ?? 0)

/** Commands that ask for the machine's description, by the field of its info, and how their answers are read. */
const ABOUT = {
  gMode: ['M97', numberAfter('S')],
  version: ['M99', asText],
  power: ['M116', (answer) => Number(answer.replace(/[XY]/g, '').split(' ')[1])],
  snCode: ['M304', asText],
  ip: ['M2002', asText],
  redCrossOffsetX: ['M98', offsetPart(0, 'X')],
  redCrossOffsetY: ['M98', offsetPart(1, 'Y')],
  moveStop: ['M318', numberAfter('N')],
  limitSwitch: ['M319', numberAfter('N')],
  name: ['M100', asText],
  flameAlarmSensitivity: ['M309', numberAfter('N')],
} satisfies Record<string, [command: string, read: (answer: string) => unknown]>

/** Asks for these fields of the machine's info. */
function askFor(...fields: (keyof typeof ABOUT)[]) {
  const line = [...new Set(fields.map((field) => ABOUT[field][0]))]
  function read(answers: string[]): Partial<TkInfo> {
    const info: Record<string, unknown> = {}
    for (const field of fields) {
      const [command, readValue] = ABOUT[field]
      const answer = answers[line.indexOf(command)]
      const value = answer ? readValue(answer) : undefined
      if (value !== undefined && !Number.isNaN(value)) info[field] = value
    }
    return known(info)
  }
  return { line, read, timeout: 1500 }
}

/** The names stand in double quotes after a leading field. */
function readWifiNames(answer = ''): string[] {
  const [, ...names] = answer.match(/[^\s"][^"]*"/g) ?? []
  return [...new Set(names.map((name) => name.slice(0, -1)))]
}

/** The commands of the machines' serial line. */
export const CABLE = {
  about: askFor(...(Object.keys(ABOUT) as (keyof typeof ABOUT)[])),
  pointer: askFor('gMode', 'redCrossOffsetX', 'redCrossOffsetY'),
  flameAlarm: askFor('flameAlarmSensitivity'),
  isIdle: { line: 'M96', read: isDown('N'), timeout: 5000 },
  hasKey: { line: 'M66', read: isDown('S'), timeout: 5000 },
  networks: { line: 'M2000', read: readWifiNames, timeout: 10_000 },
  /** Sends one command, or several. */
  say: {},
} satisfies CallTable
