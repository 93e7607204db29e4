import type { TransformRow } from '@/common/transform-row'
import { placeAmong, valueBetween } from '../place-among'
import type { Section } from './cylinders'
import type { Stand, WorkPiece } from './surface-writer'

/** Thousandths of the axis for one turn of the chuck. */
const TURN = (128 / 0.6) * 1000

interface RoundOptions {
  /** Rows that lead to the machine's places; the second one names the axis that turns the piece. */
  rows: readonly TransformRow[]
  /** Position of the head over work of a height in millimetres. */
  headAt(height: number): number
  /** The design keeps its length around the piece also where that is thinner. */
  useSameArc?: boolean
}

/** A round piece that turns under the head: the beam rests over its axis. */
export class RoundPiece implements WorkPiece {
  readonly unit: number
  readonly transform: TransformRow[]
  /** Place of the design that lies on the top of the unturned piece, in millimetres. */
  private readonly top: number
  private readonly radius: number

  constructor(
    private readonly sections: readonly Section[],
    private readonly options: RoundOptions,
  ) {
    const widest = sections.reduce((a, b) => (b.r > a.r ? b : a))
    const [along, around] = options.rows
    this.radius = widest.r
    // The design begins where the measured rows do, and is laid around the widest place.
    const rise = Math.min(Math.max((widest.y - widest.from) / widest.r, -1), 1)
    this.top = widest.from + widest.r * Math.asin(rise)
    this.unit = (2000 * Math.PI * widest.r) / TURN
    const taper = options.useSameArc ? sections.map(({ x, r }): [number, number] => [x, r / widest.r]) : undefined
    this.transform = [
      along,
      { ...around, factor: around.factor / this.unit, offset: around.offset + this.top / around.factor, taper },
    ]
  }

  standAt(x: number, y: number): Stand {
    const { sections, options, radius, top } = this
    const place = placeAmong(x / 1000, sections.length, (index) => sections[index].x)
    const value = (key: 'y' | 'z' | 'r') => valueBetween(place, (index) => sections[index][key])
    const angle = (y / 1000 - top) / (options.useSameArc ? value('r') : radius)
    return {
      second: Math.round((angle / 2 / Math.PI) * TURN),
      further: { Y: Math.round(value('y') * 1000), Z: options.headAt(value('z') + value('r')) },
    }
  }
}
