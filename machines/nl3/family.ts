import type { Family, WordValues } from '../motion/family'
import { printWord } from '../motion/ink-head'
import type { Interpreter } from '../motion/interpreter'

const setPower = (program: Interpreter, { S }: WordValues) => {
  if (S !== undefined) program.power = S
}

/** How the machine with exchangeable tools reads one program. */
export function readNl3Program(): Family {
  /** The laser and the print head are idle until the one is told 0 and the other 1. */
  const told = { M18: NaN, M19: NaN }
  const isAwake = () => told.M18 === 0 && told.M19 === 1
  const print = printWord()
  const wakeWord =
    (word: keyof typeof told) =>
    (program: Interpreter, { S = NaN }: WordValues) => {
      told[word] = S
      program.beam = isAwake() && !program.tool
    }
  return {
    words: {
      M3: setPower,
      M4: setPower,
      M6: (program) => program.end(),
      M18: wakeWord('M18'),
      M19: wakeWord('M19'),
      M450(...line) {
        if (isAwake()) print(...line)
      },
    },
    waits: { beam: true },
    travelsDark: true,
  }
}
