import type { Family, Piece } from '../motion/family'
import { TK_FAMILY } from '../tk/family'

/** A round piece lies on the rollers of the U axis, with its top here (mm). Rollers turn it from below. */
export const CYLINDER_TOP = 150
const CYLINDER: Piece = { along: 'Y', at: (u) => -u, top: CYLINDER_TOP }

/** How a program is read while a cylinder, or something flat, lies on the bed. */
export const bz1Family = (hasCylinder: boolean): Family => ({
  ...TK_FAMILY,
  says: undefined,
  words: {
    ...TK_FAMILY.words,
    /** What the U axis moves for a millimetre of the material. */
    M535(program, { U }) {
      if (!U) program.refuse('turns the U axis without its scale')
      if (hasCylinder) program.lay(0, 0, CYLINDER)
    },
  },
})
