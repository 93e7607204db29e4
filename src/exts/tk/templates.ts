import { joinLines } from '@lathmere/framework'

/** N of every command that switches the light spot on: for good. */
export const FOR_GOOD = Number.MAX_SAFE_INTEGER

export interface StartPoint {
  x: number
  y: number
}

interface HeadValues {
  isFraming: boolean
  isCrossOn: boolean
  width: number
  height: number
  /** Tells the machine whether the second axis turns a cylinder. */
  typeCommand: string
  /** Place of the head in the design; absent when the job starts at the machine's origin. */
  startPoint?: StartPoint
}

interface TailValues {
  startPoint?: StartPoint
  /** Tenths of a percent; absent when the light spot is off. */
  lowLightPower?: number
  returnsToOrigin: boolean
}

// A value that is not there leaves its line empty: the machines count on the lines.

const place = ({ x, y }: StartPoint) => `X${x}Y${y}`

export const jobHead = ({ isFraming, isCrossOn, width, height, typeCommand, startPoint }: HeadValues): string =>
  joinLines(
    '# tk2 HEAD',
    'M17 S1',
    `M207 ${isFraming ? 'S0' : 'S1'}`,
    `M106 ${isCrossOn ? 'S1' : 'S0'}`,
    `M205 X${width} Y${height}`,
    typeCommand,
    startPoint ? `G92 ${place(startPoint)}` : 'G90',
    'G0 F9600',
    'G1 F1000',
  )

/** The lines after the program's note, which set a speed that suits every machine. */
export const travelHead = (startsAtOrigin: boolean): string =>
  joinLines(...(startsAtOrigin ? [] : ['# startsAtHead=true']), 'G0 F9600')

export const jobTail = ({ startPoint, lowLightPower, returnsToOrigin }: TailValues): string =>
  joinLines(
    '# END',
    '# tk2 TAIL',
    'G90',
    startPoint ? `G0 ${place(startPoint)}` : '',
    'M18',
    lowLightPower === undefined ? '' : `M9 S${lowLightPower} N${FOR_GOOD}`,
    returnsToOrigin ? 'M28' : '',
  )

/** `owner`: the machine that an element's head names in its first comment. */
export const elementHead = (owner: 'tk1' | 'tk2', isPicture: boolean, isContinuousLight: boolean): string =>
  isPicture
    ? joinLines(`# ${owner} BITMAP HEAD`, isContinuousLight ? 'M4' : '', '# motion_start')
    : joinLines('', `# ${owner} VECTOR HEAD`, isContinuousLight ? 'M3' : '', '# motion_start', 'G90')
