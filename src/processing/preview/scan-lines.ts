import { BufferAttribute, BufferGeometry } from 'three'
import type { PointRecord } from './point-file'

/** Two triangles of the four corners of a band. */
const TRIANGLES = [0, 1, 2, 2, 1, 3]

/** The geometry of a path, with a value for each point besides its place. */
export const pathGeometry = (
  position: Float32Array,
  values: Readonly<Record<'travelled' | 'power' | 'command', Float32Array>>,
): BufferGeometry => {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(position, 3))
  for (const [name, list] of Object.entries(values)) geometry.setAttribute(name, new BufferAttribute(list, 1))
  return geometry
}

/** The points at which the moves end that pass a test. Pictures have a million of them: nothing is made for each. */
function movesOf({ count }: PointRecord, test: (end: number) => boolean): Uint32Array {
  const ends = new Uint32Array(count)
  let found = 0
  for (let end = 1; end < count; end++) if (test(end)) ends[found++] = end
  return ends.subarray(0, found)
}

/** The lines of a picture, as wide as they are apart. What stays white has none. */
export function createBands(record: PointRecord): BufferGeometry {
  const { places, distances, powers, commands, lineWidth } = record
  const moves = movesOf(record, (end) => commands[end] > 0 && powers[end] > 0)
  const position = new Float32Array(12 * moves.length)
  const [travelled, power, command] = [0, 0, 0].map(() => new Float32Array(4 * moves.length))
  const corners = new Uint32Array(6 * moves.length)
  for (let i = 0; i < moves.length; i++) {
    const end = moves[i]
    const alongX = places[2 * end] - places[2 * end - 2]
    const alongY = places[2 * end + 1] - places[2 * end - 1]
    const half = lineWidth / 2 / (Math.hypot(alongX, alongY) || 1)
    for (let corner = 0; corner < 4; corner++) {
      const point = corner < 2 ? end - 1 : end
      const side = corner % 2 ? -half : half
      const at = 4 * i + corner
      position[3 * at] = places[2 * point] - alongY * side
      position[3 * at + 1] = places[2 * point + 1] + alongX * side
      travelled[at] = distances[point]
      power[at] = powers[end]
    }
    for (let corner = 0; corner < 6; corner++) corners[6 * i + corner] = 4 * i + TRIANGLES[corner]
  }
  command.fill(1)
  return pathGeometry(position, { travelled, power, command }).setIndex(new BufferAttribute(corners, 1))
}

/** The ways between them, as pairs of points. Nothing of a way is burnt, though one point ends a burnt line. */
export function waysBetween(record: PointRecord): PointRecord {
  const moves = movesOf(record, (end) => !record.commands[end])
  const pairs = (list: Float32Array, size = 1) => {
    const found = new Float32Array(2 * size * moves.length)
    moves.forEach((end, i) => found.set(list.subarray(size * (end - 1), size * (end + 1)), 2 * size * i))
    return found
  }
  const count = 2 * moves.length
  const [powers, commands] = [new Float32Array(count), new Float32Array(count)]
  return { ...record, count, places: pairs(record.places, 2), distances: pairs(record.distances), powers, commands }
}
