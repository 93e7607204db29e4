import { joinLines, type Around } from '@lathmere/framework'
import type { Place } from '../info'

const about = (name: string, record: object) => `# ${name}=${JSON.stringify(record)}`

/** Without these a laser and a print head stay idle: the axes alone move. */
const WAKING = {
  LASER: ['M17 S1', 'M19 S1', 'M18 S0', 'M204 V0'],
  PRINTER: ['M19 S1', 'M18 S0', 'M204 V0', 'M313 S1', 'M450 S7'],
}

interface ProgramAbout {
  /** The head that works, if it is one of those that must be woken. */
  readonly head?: string
  readonly accessories?: Around
}

const mustWake = (head = ''): head is keyof typeof WAKING => Object.hasOwn(WAKING, head)

/** The head is up while it travels to the design and back to this place; `z` is how far it sinks there. */
export const programAround = (
  { x, y, z }: Place & { z?: number },
  { head, accessories }: ProgramAbout = {},
): Around => ({
  head: joinLines(
    '# NL3 HEAD',
    'G90',
    accessories?.head,
    ...(mustWake(head) ? WAKING[head] : []),
    'G0 S0 F9600',
    'G0 Z0',
  ),
  tail: joinLines(
    '# END',
    '# NL3 TAIL',
    'G90',
    'G0 S0',
    'G0 Z0',
    'G0 U0',
    `G0 X${x} Y${y}`,
    z !== undefined && `G0 Z${z}`,
    accessories?.tail,
    mustWake(head) && 'M109 S0',
    'M6 P1',
  ),
})

/** Its nozzles stand so far beside the axes, in millimetres. */
export const inkHead = (offset: Place): string =>
  joinLines('# NL3 INK HEAD', 'G90', about('inkConfig', { offset, useOffset: true }))

interface LaserHead {
  readonly isPicture: boolean
  /** Lines that cut through keep all power where the head slows down. */
  readonly isCut: boolean
  readonly focalLen: number
  readonly laser: object
  /** Strength of the air pump. */
  readonly air?: number
}

export const laserHead = ({ isPicture, isCut, focalLen, laser, air }: LaserHead): string =>
  joinLines(
    `# NL3 ${isPicture ? 'BITMAP' : 'VECTOR'} HEAD`,
    ...(air === undefined ? [] : [`M15 S${air}`]),
    'G90',
    isCut ? 'M3 S0' : 'M4 S0',
    `# focalLen=${focalLen}`,
    about('laserConfig', laser),
    '# motion_start',
  )

export const laserTail = (isPicture: boolean): string =>
  joinLines('# motion_end', `# NL3 ${isPicture ? 'BITMAP' : 'VECTOR'} TAIL`)

/** Lines that tell the preview how a tool marks: its width in millimetres, and a pen's colour. */
export function toolLines(mark: { lineWidth?: number; color?: string }): Around {
  const [name, config] = mark.color ? ['PEN', 'colorConfig'] : ['KNIFE', 'cutConfig']
  return {
    head: joinLines(`# NL3 ${name} HEAD`, 'G90', about(config, mark), '# motion_start'),
    tail: joinLines('# motion_end', `# NL3 ${name} TAIL`),
  }
}
