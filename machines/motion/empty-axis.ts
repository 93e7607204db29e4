import type { Piece } from './family'

/** Nothing comes under the head when the U axis turns; `complain` is told when it first leaves where it stood. */
export function emptyAxis(complain: (text: string) => void): Piece {
  let rest: number | undefined
  let hasTurned = false
  const at = (u: number) => {
    rest ??= u
    const isTurned = u !== 0 && u !== rest
    if (isTurned && !hasTurned) complain('turns an axis on which nothing is')
    hasTurned ||= isTurned
    return 0
  }
  return { along: 'Y', at }
}
