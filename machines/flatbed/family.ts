import type { Family, WordValues } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'

/** The next line burns with it. */
const setPower = (program: Interpreter, { S }: WordValues) => {
  if (S !== undefined) program.power = S
}

/** Words of the enclosed flatbeds with a camera. */
export const FLATBED_FAMILY: Family = {
  words: {
    M3: setPower,
    M4: setPower,
    M6: (program) => program.end(),
    G28: (program) => program.home(),
  },
  says: { beyondReach: 'Qx10 2', mistake: 'Qx10 2' },
  hasTwoSides: true,
  forgetsSteps: true,
  travelsDark: true,
  turnsBack: true,
}
