import {
  BufferAttribute,
  BufferGeometry,
  CustomBlending,
  DataTexture,
  DoubleSide,
  Float32BufferAttribute,
  Mesh,
  MinEquation,
  RedFormat,
  ShaderMaterial,
} from 'three'
import { BAND_FRAGMENT, BAND_VERTEX } from './materials.glsl'
import type { PointRecord } from './point-file'

/** Two triangles of the four corners of a band. */
const TRIANGLES = [0, 1, 2, 2, 1, 3]
/** Longer moves are bands of their own, with a single shade. Lengths are given in widths of a line. */
const LONGEST_PART = 64
/** How far a move may lie beside the line of its band. */
const ASIDE = 0.2
const SHADES_PER_WIDTH = 2
const TABLE_WIDTH = 1024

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

/**
 * The lines of a picture, as wide as they are apart. As far as the head goes straight on, its moves are one band with a
 * row of shades: a photo has hundreds of thousands of them, which an old computer would draw for seconds.
 */
export function createBands(record: PointRecord, clipDistance: { value: number }): Mesh {
  const { places, distances, lineWidth } = record
  const [corners, position, travelled, share, row]: number[][] = [[], [], [], [], []]
  const bands = findBands(record)
  const shadeCount = bands.reduce((sum, band) => sum + countShades(record, band), 0)
  const table = new Uint8Array(TABLE_WIDTH * (Math.ceil(shadeCount / TABLE_WIDTH) || 1))
  let first = 0
  for (const band of bands) {
    const { from, to } = band
    const alongX = places[2 * to] - places[2 * from]
    const alongY = places[2 * to + 1] - places[2 * from + 1]
    const half = lineWidth / 2 / (distanceBetween(places, from, to) || 1)
    const count = countShades(record, band)
    fillShades(table.subarray(first, first + count), record, band)
    corners.push(...TRIANGLES.map((corner) => position.length / 3 + corner))
    for (const point of [from, to])
      for (const side of [half, -half]) {
        position.push(places[2 * point] - alongY * side, places[2 * point + 1] + alongX * side, 0)
        travelled.push(distances[point])
        share.push(point === from ? 0 : 1)
        row.push(first, count)
      }
    first += count
  }
  // Graphics cards take long lists only as pictures.
  const shades = new DataTexture(table, TABLE_WIDTH, table.length / TABLE_WIDTH, RedFormat)
  shades.needsUpdate = true
  const geometry = new BufferGeometry()
    .setIndex(corners)
    .setAttribute('position', new Float32BufferAttribute(position, 3))
    .setAttribute('travelled', new Float32BufferAttribute(travelled, 1))
    .setAttribute('share', new Float32BufferAttribute(share, 1))
    .setAttribute('row', new Float32BufferAttribute(row, 2))
  const material = new ShaderMaterial({
    vertexShader: BAND_VERTEX,
    fragmentShader: BAND_FRAGMENT,
    uniforms: { clipDistance, shades: { value: shades } },
    transparent: true,
    side: DoubleSide,
    // What is burnt stays dark, also where a photo follows.
    blending: CustomBlending,
    blendEquation: MinEquation,
  })
  return new Mesh(geometry, material)
}

/** Indexes of a band's first and last point. */
interface Band {
  from: number
  to: number
}

/** Finds the bands of a record. Photos have many moves: nothing is made for each. */
function findBands({ count, places, powers, commands, lineWidth }: PointRecord): Band[] {
  const bands: Band[] = []
  let open: Band | undefined
  for (let end = 1; end < count; end++) {
    const isShort = distanceBetween(places, end - 1, end) < LONGEST_PART * lineWidth
    if (!commands[end] || (!isShort && !powers[end])) open = undefined
    else if (open && isShort && goesStraightOn(open, end)) open.to = end
    else {
      const band = { from: end - 1, to: end }
      bands.push(band)
      open = isShort ? band : undefined
    }
  }
  return bands

  /** Whether a move lies in the line of the band's first one, and leads on. */
  function goesStraightOn({ from }: Band, end: number): boolean {
    const startX = places[2 * from]
    const startY = places[2 * from + 1]
    const alongX = places[2 * from + 2] - startX
    const alongY = places[2 * from + 3] - startY
    const x = places[2 * end]
    const y = places[2 * end + 1]
    const ahead = alongX * (x - places[2 * end - 2]) + alongY * (y - places[2 * end - 1])
    const aside = Math.abs(alongX * (y - startY) - alongY * (x - startX))
    return ahead > 0 && aside < ASIDE * lineWidth * distanceBetween(places, from, from + 1)
  }
}

function distanceBetween(places: Float32Array, from: number, to: number): number {
  const x = places[2 * to] - places[2 * from]
  const y = places[2 * to + 1] - places[2 * from + 1]
  return Math.sqrt(x * x + y * y)
}

const countShades = ({ places, lineWidth }: PointRecord, { from, to }: Band): number =>
  to === from + 1 ? 1 : Math.ceil((SHADES_PER_WIDTH * distanceBetween(places, from, to)) / lineWidth)

/** Fills a row with the shades along a band, from 0 for black to 255. */
function fillShades(row: Uint8Array, { places, powers }: PointRecord, { from, to }: Band): void {
  const length = distanceBetween(places, from, to)
  let start = 0
  for (let end = from + 1; end <= to; end++) {
    const stop = Math.round((distanceBetween(places, from, end) / length) * row.length)
    row.fill((1 - Math.min(powers[end] / 1000, 1)) * 255, start, stop)
    start = stop
  }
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
