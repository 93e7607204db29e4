/*
 * Checks the hit area by asking it for points. The kit is loaded once before the tests; then a
 * square is probed in small steps along one line across its right side, and a circle at four radii
 * in many directions.
 */
import { readFile } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import { PathData } from '@/geometry'
import { createHitAreaPath, loadHitAreaPath, type HitBandOptions } from './hit-area-path'

beforeAll(async () => {
  // Has to come before the loading, since afterwards the factory answers with an area.
  expect(createHitAreaPath()).toBeUndefined()
  await loadHitAreaPath(await readFile('node_modules/pathkit-wasm/bin/pathkit.wasm'))
})

const square = new PathData().rect(0, 0, 100, 100)

/** How far the area reaches to the right of the square's right side, and to the left of it. */
function reach(path: PathData, options: HitBandOptions): [outside: number, inside: number] {
  const area = createHitAreaPath()!.addPath(path).style(options)
  const step = 0.02
  let [outside, inside] = [0, step]
  while (area.contains(100 + outside, 50)) outside += step
  // Stops at the centre, as a filled area would go on to the far side.
  while (inside < 50 && area.contains(100 - inside, 50)) inside += step
  return [outside, inside]
}

// The numbers are half the band. At zoom 100 the growth is 1 + 2, so 7 becomes 21 and each side
// gets 10.5. At zoom 0.1 the logarithm of -1 is held at -0.3, which gives 4.9 and 2.45.
test.each<[string, HitBandOptions, number, number]>([
  ['an unfilled display is hit near its outline', { width: 7 }, 3.5, 3.5],
  ['the band grows with the zoom', { width: 7, viewportScale: 100 }, 10.5, 10.5],
  ['and shrinks a little', { width: 7, viewportScale: 0.1 }, 2.45, 2.45],
  ['scale does not widen it', { width: 7, sx: 10, sy: 1 }, 0.35, 0.35],
  ['without a band of its own it is thin', { width: 7, mode: 'fill' }, 0.5, 0.5],
  ['a filled display is hit inside', { width: 7, fill: true }, 0, 50],
  ['and around, if wanted', { width: 7, fill: true, mode: 'all' }, 3.5, 50],
])('%s', (_, options, outside, inside) => {
  const [left, right] = reach(square, options)
  // One digit allows a difference below 0.05, which leaves room for the search step of 0.02.
  expect(left).toBeCloseTo(outside, 1)
  expect(right).toBeCloseTo(inside, 1)
})

test('a circle has a round band', () => {
  const area = createHitAreaPath()!
    .addPath(new PathData().circle(0, 0, 50))
    .style({ width: 4 })
  for (let angle = 0; angle < 360; angle += 7) {
    // A band of 4 around radius 50 reaches from 48 to 52, so the inner two radii hit and the outer
    // two miss.
    const hits = [47.5, 48.5, 51.5, 52.5].map((r) => area.contains(r * Math.cos(angle), r * Math.sin(angle)))
    expect(hits).toEqual([false, true, true, false])
  }
})
