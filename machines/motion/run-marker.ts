/*
 * Burns the powered pieces of a run as lines and calls its markings for the stretch just covered,
 * each call going on where the last one stopped.
 */
import { CELL_MICROMETRES } from './burn-picture'
import type { Run } from './interpreter'
import type { Marks } from './marks'

/** Leaves the marks of a run while the head goes along it. */
export class RunMarker {
  /** Millimetres that the beam has burnt so far. */
  burnt = 0
  /** Micrometres of the run that are done. */
  way = 0
  private piece = 0

  constructor(
    private readonly run: Run,
    private readonly marks: Marks,
  ) {}

  goTo(target: number) {
    const { x, y, directionX, directionY, ends, powers, spreads, pointing, medium, markings } = this.run
    const from = this.way
    while (this.way < target) {
      const end = Math.min(target, ends[this.piece])
      const power = powers[this.piece]
      if (power > 0 && !pointing && end > this.way) {
        const fromX = x + directionX * this.way
        const fromY = y + directionY * this.way
        const picture = this.marks.of(medium)
        const spread = spreads?.[this.piece] ?? 0
        // Parallel lines one cell apart fill the width; a spread of 0 still gives one line.
        for (let side = -spread; side <= spread; side += CELL_MICROMETRES) {
          const asideX = -directionY * side
          const asideY = directionX * side
          const toX = x + directionX * end + asideX
          const toY = y + directionY * end + asideY
          picture.burnLine(fromX + asideX, fromY + asideY, toX, toY, power)
        }
        this.burnt += (end - this.way) / 1000
      }
      // A target inside a piece leaves the index alone: with ends 100 and 300, going to 150 stays
      // in the second piece, whose rest follows later.
      if (end === ends[this.piece]) this.piece++
      this.way = end
    }
    for (const { mark, start, end } of markings ?? []) {
      // Fractions count along the marking's own stretch: from 150 to 200 within 100 to 300 gives
      // 0.25 to 0.5.
      const first = Math.max(from, start)
      const last = Math.min(target, end)
      if (first < last) mark(this.marks, (first - start) / (end - start), (last - start) / (end - start))
    }
  }
}
