import type { Family } from '../motion/family'
import { TK_FAMILY } from '../tk/family'

/** What a program has said of the light that shows the way, and of the head's height. */
export const BZ1_FAMILY: Family = {
  ...TK_FAMILY,
  says: undefined,
  words: {
    ...TK_FAMILY.words,
    /** The further axis turns or feeds the material by so much for a millimetre. */
    M535: (program, { U }) => {
      if (!U) program.refuse('turns the U axis without its scale')
    },
  },
}
