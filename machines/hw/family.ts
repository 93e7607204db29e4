import type { Family, WordValues } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'

/** Nothing burns before one of these. */
function useBeam(program: Interpreter, { S }: WordValues) {
  program.beam = true
  if (S !== undefined) program.power = S
}

/** Words of the enclosed machines with two cameras. */
export const HW_FAMILY: Family = {
  words: {
    M3: useBeam,
    M4: useBeam,
    M6: (program, { P }) => {
      if (P === 1) program.end()
    },
    /** The program follows a measured surface, and tells itself how far a turned piece comes. */
    M104: (program) => program.lay(0, 0),
  },
  waits: { beam: true },
  travelsDark: true,
}
