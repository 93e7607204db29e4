import { joinLines } from '@lathmere/framework'
import { FASTEST, type ElementHead } from '../vr/elements'

export interface ProgramAbout {
  isFrame: boolean
  /** The speed between the lines, in mm/min. */
  jumpFeed: number
  /** An attachment turns or moves the material on an axis of its own. */
  attachment?: 'rotary' | 'extender'
  /** Way of that axis for a millimetre of the design. */
  uMultiple?: number
  /** The left edge of the design, in millimetres. */
  left: number
}

export function programHead({ isFrame, jumpFeed, attachment, uMultiple, left }: ProgramAbout): string {
  const isExtended = attachment === 'extender'
  return joinLines(
    '# VR1 HEAD',
    `G0 F${jumpFeed}`,
    'M4 S0',
    `G1 ${FASTEST}`,
    // A frame only points.
    isFrame ? 'M114 S1' : 'G0 X0 Y0',
    attachment && `M535U${uMultiple}`,
    ...(isExtended ? ['M110U1', 'M111S3'] : []),
    attachment && 'G100',
    // The platform brings the place under the lens and stays there, or carries the material along the fixed beam.
    ...(isExtended ? (isFrame ? ['M105A0B-3', `G0 U-${left}`, 'G101'] : ['G0 X57.5']) : []),
  )
}

export const programTail = ({ attachment }: Pick<ProgramAbout, 'attachment'>): string =>
  joinLines(
    '# END',
    '# VR1 TAIL',
    attachment === 'rotary' && 'G0 U0',
    attachment && 'G101',
    'G90',
    'G0 S0',
    `G0 ${FASTEST}`,
    `G1 ${FASTEST}`,
    'M6 P1',
  )

export const elementHead = ({ isPicture, lightCommand, startY, config }: ElementHead): string =>
  joinLines(
    `# VR1 ${isPicture ? 'BITMAP' : 'VECTOR'} HEAD`,
    '# motion_start',
    startY !== 0 && `G0Y${startY}`,
    lightCommand,
    !isPicture && 'G90',
  ) + config
