import { joinLines, type Around } from '@lathmere/framework'

/** An empty line takes the place of what is left out, and stands on both sides of what is there. */
const only = (isThere: boolean, ...texts: string[]) => (isThere ? ['', ...texts, ''] : [''])

/** Lines for lists of the machine's jobs; each value has one of its own. */
const workInfo = (work: object) =>
  joinLines(...Object.entries(work).map(([name, value]) => `# WorkingInfo=${JSON.stringify({ [name]: value })}`))

/** Moves back to the head's rest; a job that was stopped has left it low. */
const HOME = ['G0 Z0', 'G0 X0 Y0']
const ENABLE = ['M4 S0', 'G1 F1000', 'M19 S1', 'M18 S0']
const DISABLE = ['G0 S0', 'M3 S0', 'G0 Z0']
const END = ['G0 F10000', 'G1 F10000', 'G4 P0.1']

interface ProgramAbout {
  /** The machine's name in comments. */
  readonly name: string
  readonly work: object
  /** The model's own lines. */
  readonly own: readonly string[]
  /** Place where material begins that the feeder moves (mm). */
  readonly feederStart?: number
  /** The turning axis, or the feeder, drives back. */
  readonly isReset: boolean
}

export const programAround = ({ name, work, own, feederStart, isReset }: ProgramAbout): Around => ({
  head: joinLines(
    '',
    `# ${name} HEAD`,
    workInfo(work),
    ...own,
    'G0 F9600',
    ...HOME,
    ...only(feederStart !== undefined, `G0 Y${feederStart}`),
    ...ENABLE,
    ...only(feederStart !== undefined, 'M32U1000', 'M35U160'),
  ),
  tail: joinLines(
    '# END',
    `# ${name} TAIL`,
    'G90',
    ...DISABLE,
    'G0 X0 Y0',
    ...only(isReset, 'G0 U0'),
    ...END,
    'M109 S0',
    'M6 P1',
  ),
})

interface CurveAbout {
  readonly name: string
  readonly color: unknown
  /** Strength of the air pump, from 0 to 255. */
  readonly air: number
  /** The model's own lines at the start, in place of the plain end mark, and before the head drives home. */
  readonly own: readonly string[]
  readonly endMark: readonly string[]
  readonly ownEnd: readonly string[]
}

/** The lines around a job on a measured surface: it is one motion from its first element to its last. */
export const curveAround = ({ name, color, air, own, endMark, ownEnd }: CurveAbout): Around => ({
  head: joinLines(
    '',
    `# ${name} HEAD`,
    'G0 F9600',
    // A piece that turns before the head is up may hit it.
    ...HOME,
    ...own,
    '',
    ...ENABLE,
    '',
    'G4 P0.1',
    'M104 X0',
    '',
    `M15 S${air}`,
    '',
    '# motion_start',
    `# motionConfig={"color": ${color}}`,
  ),
  tail: joinLines('# motion_end', ...endMark, ...DISABLE, ...ownEnd, 'G0 X0 Y0', ...END, 'M6 P1'),
})

/** `startY`: where the beam stands over a cylinder or the feeder; 0 elsewhere. */
export const pictureHead = (name: string, air: number, startY: number): string =>
  joinLines(`# ${name} BITMAP HEAD`, 'G4 P0.1', `M15 S${air}`, '', startY ? `G0 Y${startY}` : '', '', '# motion_start')

export const lineHead = (name: string, air: number): string =>
  joinLines('', `# ${name} VECTOR HEAD`, 'G4 P0.1', 'G90', `M15 S${air}`, '# motion_start')

export const elementTail = (name: string, isPicture: boolean): string =>
  joinLines(`# ${name} ${isPicture ? 'BITMAP' : 'VECTOR'} TAIL`, '# motion_end')
