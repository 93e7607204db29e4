/** Mapping of one coordinate of the design to an axis of the machine. */
export interface TransformRow {
  originalKey: string
  targetKey: string
  factor: number
  offset: number
  /**
   * The shape of a tapered piece that the axis turns: places along it, and its width there as a share of the widest.
   */
  taper?: [place: number, share: number][]
}

export const toMachine = ({ offset, factor }: TransformRow, value: number): number => (value - offset) * factor

export const toCanvas = ({ offset, factor }: Pick<TransformRow, 'offset' | 'factor'>, place: number): number =>
  place / factor + offset
