import type { Point } from './head'

const lines = (...texts: (string | false | undefined)[]): string =>
  texts.flatMap((text) => (text ? `${text}\n` : [])).join('')

const place = ({ x, y }: Readonly<Point>) => `X${x} Y${y}`

const TRAVEL = 'G0 F9600'
const air = (gear?: number) => gear !== undefined && `M15 S${gear}`

export interface ProgramAbout {
  isFraming: boolean
  isCrossOn: boolean
  width: number
  height: number
  /** Place of the head when the program begins, to which it comes back (mm). */
  origin: Readonly<Point>
  /** Way of the axis that turns or feeds, for a millimetre of the material (mm). */
  turn?: number
  /** Whether it goes back to where it began. */
  turnsBack?: boolean
  accessories?: Readonly<Record<'head' | 'tail', string>>
  /** Values of a job on a measured surface: all is one motion, and the air blows evenly. */
  curve?: { gear?: number; color: unknown }
}

export const programHead = ({ curve, accessories, origin, turn, ...about }: ProgramAbout): string =>
  lines(
    '# BZ1 HEAD',
    // The arrows leave the machine counting in ways.
    'G90',
    'M17 S1',
    `M207 S${Number(!about.isFraming)}`,
    `M106 S${Number(about.isCrossOn)}`,
    `M205 X${about.width} Y${about.height}`,
    turn ? 'M102' : 'M101',
    `G92 ${place(origin)}`,
    turn !== undefined && `M535U${turn}`,
    accessories?.head,
    TRAVEL,
    // A job that was stopped has left the head low.
    'G0 Z0',
    'G1 F1000',
    ...(curve ? [air(curve.gear), 'M4', '# motion_start', `# motionConfig={"color": ${curve.color}}`] : []),
  )

/** The head rises before it travels. */
export const programTail = ({ curve, origin, turnsBack, accessories }: ProgramAbout): string =>
  lines(
    curve && '# motion_end',
    '# END',
    '# BZ1 TAIL',
    'G90',
    'G0 Z0',
    turnsBack && 'G0 U0',
    `G0 ${place(origin)}`,
    'M18',
    accessories?.tail,
  )

/** The line after the program's note, which sets a speed that suits every machine. */
export const travelHead = (): string => lines(TRAVEL)

interface ElementHead {
  isPicture: boolean
  /** The power follows the speed of the head; lines that cut through keep all of it. */
  isSteady: boolean
  /** The gear of the air that blows. */
  gear?: number
}

export const elementHead = ({ isPicture, isSteady, gear }: ElementHead): string =>
  lines(
    `# BZ1 ${isPicture ? 'BITMAP' : 'VECTOR'} HEAD`,
    air(gear),
    isSteady ? 'M3' : 'M4',
    '# motion_start',
    !isPicture && 'G90',
  )
