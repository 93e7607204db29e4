import type { Point } from '@/geometry/points'
import type { Family, Piece } from '../motion/family'
import type { Interpreter } from '../motion/interpreter'
import { BEAM } from '../motion/marks'
import { INFRARED } from './family'

export type LightSource = 'blue' | 'red'
/** Attachments that can turn a piece. */
export type Attachment = 'roller' | 'chuck'

/** State of the machine as programs meet it. */
interface Surroundings {
  attachment: Attachment
  /** Factor from a millimetre of this machine's belt to its value of U. */
  beltScale: number
  /** Slant of the belt, as the machine has measured it. */
  beltAngle: number
  /** Way from the wanted point to where a source burns (mm). */
  missOf(source: LightSource): Point
  /** A program burns with this source. */
  onSource(source: LightSource): void
}

const ROUND_AREA = { width: 220, height: 375 }
const BELT_AREA = { width: 610, height: 220 }
/** Factor from a millimetre of the surface to its value of U; that of a chuck hangs on the piece. */
const ROLLER_SCALE = 0.59917

/** Rules by which the large machines with two light sources read one program. */
export function readVr3Program({ attachment, beltScale, beltAngle, missOf, onSource }: Surroundings): Family {
  let miss: Point = { x: 0, y: 0 }
  let piece: Piece | undefined
  let scale = 0

  const lay = (program: Interpreter) => program.lay(miss.x, miss.y, piece)
  function use(program: Interpreter, source: LightSource) {
    program.medium = source === 'red' ? INFRARED : BEAM
    miss = missOf(source)
    if (!program.pointing) onSource(source)
    lay(program)
  }

  const belt: Piece = { along: 'X', at: (u) => (u * scale) / beltScale }
  // A roller turns the piece from below.
  const round: Piece = { along: 'Y', at: (u) => (attachment === 'roller' ? (-u * scale) / ROLLER_SCALE : u) }

  return {
    words: {
      G21: (program) => use(program, 'blue'),
      G22: (program) => use(program, 'red'),
      /** Has the program only show the way until its end. */
      M114: (program, { S }) => {
        program.pointing = S === 1
      },
      M535: (_, { U = 0 }) => {
        scale = U
      },
      M536(program, { U = 0 }) {
        if (piece === belt && U !== beltAngle) program.refuse(`takes the belt as ${U} askew, which is ${beltAngle}`)
      },
      /** Only a belt has a feed of its own. */
      G100(program, { F }) {
        if (!F && !scale) return program.refuse('turns the U axis without its scale')
        piece = F ? belt : round
        program.area = F ? BELT_AREA : ROUND_AREA
        lay(program)
      },
      G101(program) {
        piece = undefined
        lay(program)
      },
      G102: (program) => {
        program.canRise = true
      },
      G103: (program) => {
        program.canRise = false
      },
    },
  }
}
