import type { Family, Piece } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { BEAM } from '../motion/marks'

/** Medium of the second light source's marks. */
export const INFRARED = `${BEAM} #4456c4`

/** Middle of the field, where pieces on the U axis lie under the head. */
const MIDDLE = 57.5
const ROUND: Piece = { along: 'Y', at: Math.abs, top: MIDDLE }
const SLIDING: Piece = { along: 'X', at: (u) => -u }

const ROUND_AREA = { width: 115, height: 377 }
const SLIDING_AREA = { width: 400, height: 115 }

/** Settings of the U axis that a program has made so far. */
interface Turning {
  hasScale?: boolean
  isExtender?: boolean
  isOn?: boolean
}
const turnings = new WeakMap<Interpreter, Turning>()

function turnPiece(program: Interpreter, said: Turning) {
  const turning = { ...turnings.get(program), ...said }
  turnings.set(program, turning)
  const { hasScale, isExtender, isOn } = turning
  if (isOn && !hasScale) return program.refuse('turns the U axis without its scale')
  if (isExtender) program.area = SLIDING_AREA
  else if (isOn) program.area = ROUND_AREA
  // Over the extender the head counts from the middle, also while it moves along X and Y alone.
  if (isExtender) program.lay(-MIDDLE, 0, isOn ? SLIDING : undefined)
  else if (isOn) program.lay(0, -MIDDLE, ROUND)
  else program.lay(0, 0)
}

/** Words of the enclosed machines with two light sources. */
export const VR_FAMILY: Family = {
  words: {
    G21: (program) => {
      program.medium = BEAM
    },
    G22: (program) => {
      program.medium = INFRARED
    },
    /** Has the program only show the way until its end. */
    M114: (program, { S }) => {
      program.pointing = S === 1
    },
    M535: (program, { U }) => turnPiece(program, { hasScale: !!U }),
    M110: (program, { U }) => turnPiece(program, { isExtender: U === 1 }),
    /** The platform drives to its end. */
    M111(program) {
      const { axes } = program
      program.axes = { ...axes, places: { ...axes.places, U: 0 } }
      turnPiece(program, {})
    },
    G100: (program) => turnPiece(program, { isOn: true }),
    G101: (program) => turnPiece(program, { isOn: false }),
  },
}
