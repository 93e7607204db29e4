import { BufferAttribute, BufferGeometry } from 'three'
import type { PointRecord } from './point-file'

/** With a value for each point, besides its place. */
export const pathGeometry = (
  position: Float32Array,
  values: Readonly<Record<'travelled' | 'power' | 'command', Float32Array>>,
): BufferGeometry => {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(position, 3))
  for (const [name, list] of Object.entries(values)) geometry.setAttribute(name, new BufferAttribute(list, 1))
  return geometry
}

const movesOf = ({ count }: PointRecord, test: (end: number) => unknown): number[] =>
  Array.from({ length: count - 1 }, (_, i) => i + 1).filter(test)

/** The lines of a picture, as wide as they are apart. What stays white has none. */
export function createBands(record: PointRecord): BufferGeometry {
  const { places, distances, powers, commands, lineWidth } = record
  const moves = movesOf(record, (end) => commands[end] && powers[end])
  const position = new Float32Array(12 * moves.length)
  const [travelled, power, command] = [0, 0, 0].map(() => new Float32Array(4 * moves.length))
  const corners = new Uint32Array(6 * moves.length)
  moves.forEach((end, i) => {
    const [x, y, toX, toY] = places.subarray(2 * end - 2, 2 * end + 2)
    const [alongX, alongY] = [toX - x, toY - y]
    const half = lineWidth / 2 / (Math.hypot(alongX, alongY) || 1)
    const [acrossX, acrossY] = [-alongY * half, alongX * half]
    const [start, stop] = [distances[end - 1], distances[end]]
    position.set([x + acrossX, y + acrossY, 0, x - acrossX, y - acrossY, 0], 12 * i)
    position.set([toX + acrossX, toY + acrossY, 0, toX - acrossX, toY - acrossY, 0], 12 * i + 6)
    travelled.set([start, start, stop, stop], 4 * i)
    power.fill(powers[end], 4 * i, 4 * i + 4)
    const first = 4 * i
    corners.set([first, first + 1, first + 2, first + 2, first + 1, first + 3], 6 * i)
  })
  command.fill(1)
  return pathGeometry(position, { travelled, power, command }).setIndex(new BufferAttribute(corners, 1))
}

/** The ways between them, as pairs of points. */
export function waysBetween(record: PointRecord): PointRecord {
  const moves = movesOf(record, (end) => !record.commands[end])
  const pairs = (list: Float32Array, size = 1) => {
    const found = new Float32Array(2 * size * moves.length)
    moves.forEach((end, i) => found.set(list.subarray(size * (end - 1), size * (end + 1)), 2 * size * i))
    return found
  }
  const [distances, powers, commands] = [record.distances, record.powers, record.commands].map((list) => pairs(list))
  return { ...record, count: 2 * moves.length, places: pairs(record.places, 2), distances, powers, commands }
}
