import type { Piece } from './family'

/** Nothing comes under the head when the U axis turns; `complain` is told when it does so first. */
export function emptyAxis(complain: (text: string) => void): Piece {
  let hasTurned = false
  const at = (u: number) => {
    if (u && !hasTurned) complain('turns an axis on which nothing is')
    hasTurned ||= u !== 0
    return 0
  }
  return { along: 'Y', at }
}
