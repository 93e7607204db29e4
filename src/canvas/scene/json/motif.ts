import { cloneDeep } from 'es-toolkit'
import { newId } from '@/common/ids'
import { chainMatrices, rotationAbout, translation, type Matrix2D, type Point } from '@/geometry'
import type { DisplayJSON } from '../display/types'
import { transformJSON } from './place'

/** What is put onto other places as it is, and where its middle lies. */
export interface Motif extends Point {
  readonly records: readonly DisplayJSON[]
}
/** Where its middle comes to lie, and how many degrees it is turned. */
export interface MotifPlace extends Point {
  readonly angle: number
}

/** A copy moved by a matrix, a text with its glyphs. A picture's data stay one and the same text. */
export const movedCopy = (source: DisplayJSON, matrix: Matrix2D): DisplayJSON =>
  transformJSON({ ...cloneDeep(source), sourceId: source.id, id: newId() }, matrix)

/** A list of copies for each place. */
export function copiesAt({ records, ...middle }: Motif, places: readonly MotifPlace[]): DisplayJSON[][] {
  return places.map(({ x, y, angle }) => {
    const turn = rotationAbout(middle, (angle * Math.PI) / 180)
    const matrix = chainMatrices(turn, translation(x - middle.x, y - middle.y))
    return records.map((record) => movedCopy(record, matrix))
  })
}
