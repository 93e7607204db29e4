/*
 * Checks the grid laid through measured points and the circles fitted to a round piece, using
 * surfaces whose heights follow from a formula. The cylinder test hands its results on through
 * files in a temporary folder: `fitCylinder` writes the sections that `drawCylinder` then reads.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { getPathBBox } from '@/geometry/path/bounds'
import { drawCylinder, fitCylinder } from './cylinders'
import { surfaceGrid, type SlopedPoint } from './surfaces'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-surfaces-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = (name: string) => join(folder, name)
const read = (name: string) => readFileSync(file(name), 'utf8')

/** Columns ten millimetres apart, measured in steps of ten. */
const measure = (columns: number, rows: number, height: (x: number, y: number) => number) =>
  JSON.stringify(
    Array.from({ length: columns }, (_, c) =>
      Array.from({ length: rows }, (_, r) => ({ x: 10 * c, y: 10 * r, z: height(10 * c, 10 * r) })),
    ),
  )

test('a surface goes through the measured points, and a slope stays one at any tension', () => {
  const grid = (measureJson: string, tension: number): SlopedPoint[][] =>
    JSON.parse(surfaceGrid({ measureJson, divX: 21, divY: 21, tension }))
  for (const tension of [0.1, 0.5]) {
    const slope = grid(
      measure(3, 5, (x) => x),
      tension,
    )
    // Evenly spaced points on a plane give the same values on the curve and on the straight line,
    // so tension must change nothing.
    for (const point of slope.flat()) {
      expect(point.z - point.x).toEqual(expect.closeTo(0))
      expect(point.a).toEqual(expect.closeTo(45))
    }
    // 21 points span 20 mm along x and 40 mm along y, so index 5 along y lies at 5 * 2 = 10 mm.
    expect(slope[20][5]).toMatchObject({ x: 20, y: 10 })
  }
  const hill = grid(
    measure(3, 3, (x, y) => (x === 10 && y === 10 ? 5 : 0)),
    0.3,
  )
  // The peak is a measured point with equal neighbours on both sides, so its height stays 5 and
  // its slope is 0.
  expect(hill[10][10]).toEqual({ x: 10, y: 10, z: 5, a: expect.closeTo(0) })
  expect(hill[0][0].z).toBe(0)
  // The null column is dropped, and the single one left is too few.
  expect(() => grid('[[{"x":0,"y":0,"z":0}],null]', 0)).toThrow('not measured')
})

test('a tapered piece is found in its measured top, and unrolled', async () => {
  const radius = (x: number) => 30 + x / 10
  const top = (x: number, y: number) => Math.sqrt(radius(x) ** 2 - (y - 20) ** 2) - 12
  writeFileSync(file('measure'), measure(4, 5, top))
  await fitCylinder({ measureJson: file('measure'), surfJson: file('surface'), cylJson: file('sections') })
  const sections = JSON.parse(read('sections'))
  expect(sections).toHaveLength(4)
  expect(sections[2]).toEqual({ x: 20, y: expect.closeTo(20), z: expect.closeTo(-12), r: expect.closeTo(32), from: 0 })
  const surface: SlopedPoint[][] = JSON.parse(read('surface'))
  // Step 60 of 120 is half way round from the lowest place, so it is the top: -12 + 30 = 18.
  const highest = surface[0][60]
  expect(surface.length).toBe(4)
  expect(highest.z).toEqual(expect.closeTo(18))
  expect(surface[0][0].z).toEqual(expect.closeTo(-42))
  // The sides would reach 90 degrees if slopes outside the measured rows were not set to 0.
  expect(Math.max(...surface.flat().map(({ a }) => a))).toBeLessThan(45)

  const views = { top_view_file: 'top.svg', unfolded_view_file: 'unfolded.svg', border_box_file: 'box.svg' }
  const files = Object.fromEntries(Object.entries(views).map(([key, name]) => [key, file(name)])) as typeof views
  await drawCylinder({ dst_cyl_file: file('sections'), ...files })
  const heights = Object.values(views).map((name) => getPathBBox(/ d="([^"]*)"/.exec(read(name))![1]).height)
  // The widest section has radius 33: 66 across from above, and 2π * 33 unrolled.
  expect(heights).toEqual([66, 66 * Math.PI, 66 * Math.PI].map((height) => expect.closeTo(height)))

  writeFileSync(
    file('measure'),
    measure(3, 4, () => 5),
  )
  // All circles are fitted before the first file is written, so a refused piece leaves neither
  // output behind.
  await expect(fitCylinder({ measureJson: file('measure'), surfJson: file('s'), cylJson: file('c') })).rejects.toThrow(
    'not round',
  )
})
