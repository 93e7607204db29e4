import { joinLines, type Around } from '@lathmere/framework'

const headWith = (...own: string[]) =>
  joinLines('# nl1 HEAD', 'M140 S0', ...own, 'G0 X0 Y0', 'M4 S0', 'M19 S1', 'M18 S0', 'G0 F9600')

/** Around every job of the laser, and around frames, by whose first line the machine knows them. */
export const PROGRAM: Around = {
  head: headWith(),
  tail: joinLines(
    '# END',
    '# nl1 TAIL',
    'G90',
    'G0 S0',
    'G0 U0',
    'M3 S0',
    'G0 F10000',
    'G1 F10000',
    'G4 P0.1',
    'M6 P1',
  ),
}

/** Around jobs of the blade. It is lifted first: a job that was cancelled has left it in the material. */
export const BLADE_PROGRAM: Around = { ...PROGRAM, head: headWith('G0 V-5') }

/** Switches the laser on, once for a job. */
export const LASER_ON = joinLines('M141', 'G4 P0.5')

const motion = (color: unknown) => ['# motion_start', `# motionConfig=${JSON.stringify({ color })}`]

/** The color is the one in which the element is shown. */
export const pictureHead = (color: unknown): string =>
  joinLines('# nl1 BITMAP HEAD', 'G4 P0.1', 'M104 X2', 'G0 F9600', ...motion(color))

/** M3 keeps the power where the head slows down. */
export const lineHead = (color: unknown, isCut: boolean): string =>
  joinLines('# nl1 VECTOR HEAD', 'G4 P0.1', 'M104 X0', isCut ? 'M3 S1' : 'M4 S1', ...motion(color))

export const BLADE_HEAD = joinLines('# nl1 VECTOR KNIFE HEAD', 'G4 P0.1', 'G0 S0', 'M3 S0', 'M4 S0')

const tailOf = (kind: string) => joinLines(`# nl1 ${kind} TAIL`, '# motion_end')
export const PICTURE_TAIL = tailOf('BITMAP')
export const LINE_TAIL = tailOf('VECTOR')
export const BLADE_TAIL = tailOf('VECTOR KNIFE')
