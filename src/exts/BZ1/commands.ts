import { LOCATE_MODE, numberAfter, type CallTable, type Link, type Say } from '@lathmere/framework'
import { ABOUT, readInfo, readPlace, readVersions } from './reports'

const asText = (answer: string) => answer
const numberOf = (letter: string) => (answer: string) => numberAfter(letter, answer)

/**
 * What the machine is asked. Who gets no answer in five seconds gets an empty one. All other commands are said, and
 * nothing comes back.
 */
export const COMMANDS = {
  about: { line: ABOUT, read: readInfo },
  versions: { line: 'M2003', read: readVersions },
  state: { line: 'M222', read: numberOf('S') },
  place: { line: 'M303', read: readPlace },
  hasAirAssist: { line: 'M15', read: (answer: string) => numberAfter('A', answer) === 1 },
  hasCard: { line: 'M321', read: (answer: string) => numberAfter('S', answer) === 0 },
  probe: { line: 'M362', read: numberOf('S') },
  lightInterference: { line: 'M2240', read: numberOf('I') },
  fireLevel: { line: 'M343', read: numberOf('S') },
  /** Of the running job. */
  seconds: { line: 'M815', read: (answer: string) => Number(answer.slice(1)) || 0 },
  airflow: { line: 'M9009', read: numberOf('S') },
  /** Takes "S0" when the frame is there, "S1" to trace it, and "S2" to end it. */
  frame: { line: 'M206', read: asText },
  /** Ends whatever the machine is at, and all of its modes. */
  stop: { line: 'M108', read: asText },
  say: {},
} satisfies CallTable

/** A text of the user's in a command: quotes and line ends would begin another one. */
export function quoted(text: string): string {
  if (/["\r\n]/.test(text)) throw new Error('a text for the machine holds a quote or a line end')
  return `"${text}"`
}

/** Switches between the red cross and the weak beam. */
export const pointerLines = (gMode: number): string => `M97 S${gMode}\nM96 S${Number(gMode === LOCATE_MODE.RED_CROSS)}`

/** Before each move; all axes obey. */
const AXES = 'M110 X1 Y1 Z1'

export type Axis = 'X' | 'Y' | 'Z'

/** From where the head is; the speed is in mm/s. */
export const jogLines = (axis: Axis, distance: number, speed: number): string =>
  `G91\n${AXES}\nG0 ${axis}${distance} F${speed * 60}`

/** To their zeros. */
export const HOME = { XY: 'M111 S3', Z: 'M111 S2' } as const

/** To accessories behind the machine, which answer in frames as well. */
export const throughFrames =
  (link: Link): Say =>
  async (address, line) =>
    (await link.calls({ ask: { line, address, read: asText } }).ask()) || undefined
