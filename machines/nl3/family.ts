import type { Family, WordValues } from '../motion/family'
import { printWord } from '../motion/ink-head'
import type { Interpreter } from '../motion/interpreter'

const setPower = (program: Interpreter, { S }: WordValues) => {
  if (S !== undefined) program.power = S
}

/** Words of the machine with exchangeable tools. */
export const NL3_FAMILY: Family = {
  words: {
    M3: setPower,
    M4: setPower,
    M6: (program) => program.end(),
    M450: printWord(),
  },
  travelsDark: true,
}
