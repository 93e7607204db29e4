/*
 * Maps the names of requests to the text commands of the serial line, and turns the raw answers
 * into values. Entries of type get carry a transform for the answer and a timeout; entries of type
 * set hold a fixed text or a function that builds the text from the caller's data. The description
 * of the machine is one entry that sends several commands and joins their answers through a table
 * of fields.
 */
import type { ProtocolEntry } from '@lathmere/common'

const set = (name: string, cmd: ProtocolEntry['cmd']): ProtocolEntry => ({ name, type: 'set', cmd })

function get(
  name: string,
  cmd: string | string[],
  dataTransform: (answer: any) => unknown,
  timeout?: number,
): ProtocolEntry {
  // Without a timeout the key is left out altogether instead of being set to undefined.
  return { name, type: 'get', cmd, options: { dataTransform, ...(timeout && { timeout }) } }
}

/** The caller's text is the line. */
const own = (line: string) => line

/** Whether a flag such as "S0" is down; a machine that gives no such answer counts so too. */
const isDown = (letter: string) => (answer?: string) => !answer?.includes(letter) || answer === `${letter}0`

/**
 * "N1" gives 1. Text that is no number gives NaN, which readDeviceInfo drops.
 */
const numberAfter = (letter: string) => (answer: string) => Number(answer.replace(letter, ''))
const asText = (answer: string) => answer

/** What each command of the machine's description tells. */
const DEVICE_INFO: Record<string, [command: string, read: (answer: string) => unknown]> = {
  gMode: ['M97', numberAfter('S')],
  version: ['M99', asText],
  power: ['M116', (answer) => Number(answer.replace(/[XY]/g, '').split(' ')[1])],
  snCode: ['M304', asText],
  ip: ['M2002', asText],
  redCrossOffsetX: ['M98', (answer) => offsetPart(answer, 0, 'X')],
  redCrossOffsetY: ['M98', (answer) => offsetPart(answer, 1, 'Y')],
  flameAlarm: ['M310', numberAfter('N')],
  moveStop: ['M318', numberAfter('N')],
  limitSwitch: ['M319', numberAfter('N')],
  name: ['M100', asText],
  flameAlarmSensitivity: ['M309', numberAfter('N')],
}
/**
 * Each command is sent once, though M98 serves both offsets: twelve fields need eleven commands.
 * The order matters, as the answers are found by their position in this list.
 */
const INFO_COMMANDS = [...new Set(Object.values(DEVICE_INFO).map(([command]) => command))]

/**
 * "X1.5 Y-2" gives 1.5 for index 0 and -2 for index 1. If the part is absent, the offset counts as
 * 0.
 */
const offsetPart = (answer: string, index: number, letter: string) =>
  Number(answer.split(' ')[index]?.replace(letter, '') ?? 0)

function readDeviceInfo(answers: string[]): Record<string, unknown> {
  const info: Record<string, unknown> = {}
  for (const [field, [command, read]] of Object.entries(DEVICE_INFO)) {
    const answer = answers[INFO_COMMANDS.indexOf(command)]
    // An empty answer is skipped before it is read, because Number('') would turn it into a
    // believable 0.
    const value = answer ? read(answer) : undefined
    // A field that can't be read stays out of the result, so it can't overwrite a known value with
    // NaN or undefined when the result is merged.
    if (value !== undefined && !Number.isNaN(value)) info[field] = value
  }
  return info
}

/** The names stand in double quotes after a leading field. */
function readWifiNames(answer = ''): string[] {
  // Each match runs up to and including a double quote. The first one is the leading field with
  // the opening quote of the first name, so it is dropped: for F "a" "b" the rest is a" and b",
  // and the next line cuts off the closing quotes and removes duplicates.
  const [, ...names] = answer.match(/[^\s"][^"]*"/g) ?? []
  return [...new Set(names.map((name) => name.slice(0, -1)))]
}

/** The machine knows no escapes, so a quote or a line end would begin another command. */
function wifiLine({ data }: { data: { username: string; passwd: string } }): string {
  const texts = [data.username, data.passwd]
  // The check comes before the line is built, so nothing is sent for a text that would break it.
  if (texts.some((text) => /["\r\n]/.test(text))) throw new Error('the machine takes no such name or password')
  return `M2001 ${texts.map((text) => `"${text}"`).join(' ')}`
}

/**
 * All fields are optional; borderProgram fills in those that are undefined. Power becomes the S
 * value of each line and speed the F value.
 */
interface BorderBox {
  x?: number
  y?: number
  z?: number
  width?: number
  height?: number
  power?: number
  speed?: number
}

/** `width` and `height` name the far corner itself. */
function borderProgram(box: string | BorderBox = {}): string {
  // A finished program passes through unchanged.
  if (typeof box === 'string') return box
  const { x = 0, y = 0, z = 0, width = 100, height = 100, power = 50, speed = 6000 } = box
  const corners = [
    [x, y],
    [width, y],
    [width, height],
    [x, height],
    [x, y],
  ]
  // The five corners end where they began, which closes the frame; with M17 and M18 around them
  // the program has seven lines. As the far corner is absolute, x 10 with width 100 draws an edge
  // of 90, from X10 to X100.
  return ['M17 S1', ...corners.map(([px, py]) => `G1 X${px} Y${py} Z${z} S${power} F${speed}`), 'M18'].join('\n')
}

/** The commands of the machines' serial line. */
export const SERIAL_API: ProtocolEntry[] = [
  get('deviceInfo', INFO_COMMANDS, readDeviceInfo, 1500),
  get('getWorkingSta', 'M96', isDown('N'), 5000),
  get('queryKeyLockStatus', 'M66', isDown('S'), 5000),
  get('listWifi', 'M2000', readWifiNames, 10_000),
  get('ip', 'M2002', asText, 10_000),

  set('quitLightBurnMode', 'M112 N0 \n'),
  set('enterWalkBorderMode', 'M8 N13 \n'),
  set('enterProcessingMode', 'M8 N11 \n'),
  set('stopProcessMode', 'M8 N1 \n'),
  set('stopWalkBorder', 'M108 \n'),
  set('stopProcessing', 'M108 \n'),
  set('setProcessPause', 'M22 S1'),
  set('setLaserPower', own),
  set('cmd', own),
  set('toRedCrossMode', 'M97 S0'),
  set('toLowLightMode', 'M97 S1'),
  set('setRedCrossOffset', 'M98'),
  set('setDeviceName', 'M100'),
  set('setFlameAlarm', 'M310'),
  set('setFlameAlarmSensitivity', 'M309'),
  set('setTiltStop', 'M317'),
  set('setMoveStop', 'M318'),
  set('setLimitSwitch', 'M319'),
  set('setStatus', 'M8'),
  set('openRedPoint', 'M97 S0'),
  set('openPowerApply', 'M204 X500 Y40'),
  set('uploadGcode', own),
  set('configWifi', wifiLine),
  set('goBorder', borderProgram),
]
