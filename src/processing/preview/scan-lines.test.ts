/*
 * Tests how a record of points is split into burnt bands and the ways between them. The bands are
 * checked through their geometry: the row attribute holds the first shade and the number of shades
 * in the table, and travelled the distance at either end.
 */
import type { BufferGeometry, Mesh, ShaderMaterial } from 'three'
import { expect, test } from 'vitest'
import type { PointRecord } from './point-file'
import { createBands, waysBetween } from './scan-lines'

test('the way back from a burnt line is no burnt line, wherever it begins', () => {
  const record = {
    count: 4,
    places: new Float32Array([0, 0, 10, 0, 0, 1, 10, 1]),
    distances: new Float32Array([0, 10, 20, 30]),
    powers: new Float32Array([0, 0.5, 0, 0.5]),
    commands: new Float32Array([0, 1, 0, 1]),
  } as PointRecord
  // Only the move from point 1 to point 2 has command 0, so this pair is copied. The 0.5 at point
  // 1 belongs to the line that ends there and must become 0.
  const { count, places, distances, powers, commands } = waysBetween(record)
  expect({ count, places: [...places], distances: [...distances] }).toEqual({
    count: 2,
    places: [10, 0, 0, 1],
    distances: [10, 20],
  })
  expect([...powers, ...commands]).toEqual([0, 0, 0, 0])
})

test('the moves of a line are drawn as one band, with their shades where they lie', () => {
  // From left to right with a gap, back on the next line, and there a corner.
  const ends = [
    [2, 0, 500],
    [3, 0, 0],
    [5, 0, 1000],
    [5, 1, 0],
    [3, 1, 1000],
    [2, 1, 0],
    [2, 4, 1000],
  ]
  const record = {
    count: 8,
    places: new Float32Array([0, 0, ...ends.flatMap(([x, y]) => [x, y])]),
    distances: new Float32Array(8).map((_, point) => point),
    powers: new Float32Array([0, ...ends.map(([, , power]) => power)]),
    commands: new Float32Array([0, 1, 1, 1, 0, 1, 1, 1]),
    lineWidth: 1,
  } as PointRecord
  const { geometry, material } = createBands(record, { value: 0 }) as Mesh<BufferGeometry, ShaderMaterial>
  const table: Uint8Array = material.uniforms.shades.value.image.data
  const { row, travelled } = geometry.attributes
  const bands = Array.from({ length: row.count / 4 }, (_, band) => {
    const first = row.getX(4 * band)
    const shades = [...table.subarray(first, first + row.getY(4 * band))]
    return [travelled.getX(4 * band), travelled.getX(4 * band + 3), shades.join(' ')]
  })
  // The first band is 5 long, which gives 10 shades at two a width: power 500 fills four with 127,
  // the gap two with 255, power 1000 four with 0. The corner's single move has one shade.
  expect(bands).toEqual([
    [0, 3, '127 127 127 127 255 255 0 0 0 0'],
    [4, 6, '0 0 0 0 255 255'],
    [6, 7, '0'],
  ])
})
