/*
 * Holds the fixed commands that are put around a job: one head and tail for the whole program, and
 * a pair each for pictures and for lines.
 */
import { joinLines } from '@lathmere/framework'

/**
 * The tail sets `G90` before it moves, so that `G0 U0` is a place and not a step from wherever the
 * job ended.
 */
export const PROGRAM = {
  head: joinLines(
    '# HW1 HEAD',
    'G0 F9600',
    'G0 X0 Y0',
    'M4 S0',
    'G1 F9600',
    'G4 P0.1',
    'M104 S0',
    'M34 S0',
    'M32 P10',
    'M33 P10',
  ),
  tail: joinLines(
    '# END',
    '# HW1 TAIL',
    'G90',
    'M4 S0',
    'G4 P0.1',
    'M34 S0',
    'G0 S0',
    'G0 U0',
    'G0 F9600',
    'G1 F9600',
    'M6 P1',
  ),
}

/** The lines before a picture. `startY` is where the beam stands over a cylinder; 0 elsewhere. */
export const pictureHead = (startY: number): string =>
  joinLines(
    '# HW1 BITMAP HEAD',
    '# motion_start',
    '',
    '',
    startY ? `G0 Y${startY}` : '',
    '',
    'G4 P0.1',
    'M104 S0',
    'M3 S1',
    'M34 S1',
    'M32 P125',
    'M33 P10',
  )

export const LINE_HEAD = joinLines(
  '',
  '# HW1 VECTOR HEAD',
  '# motion_start',
  '',
  'G4 P0.1',
  'M104 S0',
  'M34 S0',
  'M32 P10',
  'M33 P10',
  '',
)

export const PICTURE_TAIL = joinLines('# HW1 BITMAP TAIL', '# motion_end')
/**
 * Unlike the tail of a picture, this one also sets the power to zero.
 */
export const LINE_TAIL = joinLines('# HW1 VECTOR TAIL', '# motion_end', 'M4 S0', 'G0')
