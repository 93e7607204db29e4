import type { Family, Piece } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { BEAM } from '../motion/marks'

/** What the second light source leaves. */
export const INFRARED = `${BEAM} #4456c4`

/** Middle of the field, where pieces on the U axis lie under the head. */
const MIDDLE = 57.5
const ROUND: Piece = { along: 'Y', at: Math.abs, top: MIDDLE }
const SLIDING: Piece = { along: 'X', at: (u) => -u }

const ROUND_AREA = { width: 115, height: 377 }
const SLIDING_AREA = { width: 400, height: 115 }

/** What a program has said of the U axis so far. */
const slides = new WeakSet<Interpreter>()
const scaled = new WeakSet<Interpreter>()

/** Words of the enclosed machines with two light sources. */
export const VR_FAMILY: Family = {
  words: {
    G21: (program) => (program.medium = BEAM),
    G22: (program) => (program.medium = INFRARED),
    /** Until its end the program only shows the way. */
    M114: (program, { S }) => (program.pointing = S === 1),
    M110: (program, { U }) => void (U === 1 ? slides.add(program) : slides.delete(program)),
    M535: (program, { U }) => void (U ? scaled.add(program) : scaled.delete(program)),
    G100(program) {
      if (!scaled.has(program)) return program.refuse('turns the U axis without its scale')
      const isSliding = slides.has(program)
      program.area = isSliding ? SLIDING_AREA : ROUND_AREA
      if (isSliding) program.lay(-MIDDLE, 0, SLIDING)
      else program.lay(0, -MIDDLE, ROUND)
    },
    /** The head moves along X and Y alone again; over the extender it still counts from the middle. */
    G101: (program) => program.lay(slides.has(program) ? -MIDDLE : 0, 0),
  },
}
