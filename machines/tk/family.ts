/*
 * Maps a line's word to a change of the running program. A missing letter arrives undefined, so
 * M205 and M9 turn it into NaN.
 */
import type { Family } from '../motion/family'

/** Words of the open-frame engravers. */
export const TK_FAMILY: Family = {
  waits: { motors: true },
  says: { beyondReach: 'err:limitCheck', mistake: 'ok:ERROR' },
  words: {
    M17: (program, { S }) => program.start(S === 1),
    M18: (program) => program.end(),
    // Without S this is false, and the program burns.
    M207: (program, { S }) => {
      program.pointing = S === 0
    },
    M205: (program, { X = NaN, Y = NaN }) => {
      program.area = { width: X, height: Y }
    },
    M101: (program) => {
      program.endless = undefined
    },
    M102: (program) => {
      program.endless = 'Y'
    },
    M5: (program) => {
      program.power = 0
    },
    M9: (program, { S = NaN }) => program.light(S),
    M28: (program) => program.home(),
  },
}
