/*
 * Writes small programs to a temporary folder, turns them into point files and checks the records
 * that the preview's reader gets back from them. The tests go from lines with colour and width,
 * over single dots of a picture, to a picture so large that its pixels are merged.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { readRecord, type PointRecord } from '../../src/processing/preview/point-file'
import { writePointFiles } from './point-files'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-points-'))
afterAll(() => rmSync(folder, { recursive: true }))

function drawn(program: string): PointRecord[] {
  writeFileSync(join(folder, 'program.txt'), program)
  const count = writePointFiles(join(folder, 'program.txt'), join(folder, 'points-'))
  // A Buffer may share a larger memory block; the copy's `.buffer` holds the file's bytes alone,
  // from 0.
  return Array.from({ length: count }, (_, i) =>
    readRecord(new Float32Array(new Uint8Array(readFileSync(join(folder, `points-${i}`))).buffer))!,
  )
}

test('pens and blades are drawn in their colour and width, the laser as before', () => {
  const program = `G0 X0 Y0
# colorConfig={"color":"#ff0080","lineWidth":0.5}
G0 X1
G1 X5 S1000
G0 Y3
G1 X1
# colorConfig={"color":"#00ff00","lineWidth":0.5}
G1 Y0
# cutConfig={"lineWidth":0.75}
G1 X3
# cutConfig={}
G1 X4
# blockConfig={"powerFactor":1,"isVector":true}
G1 X5 S500
`
  const records = drawn(program).map(({ kind, lineWidth, places, powers, commands }) => ({
    kind,
    lineWidth,
    places: places.join(' '),
    powers: powers.join(' '),
    commands: commands.join(' '),
  }))
  const [pink, green] = [0xff0080 + 1001, 0xff00 + 1001].map(Math.fround)
  // A new colour goes on in the same record; another width or kind starts a new one, at the point
  // where the last move ended.
  expect(records).toEqual([
    {
      kind: 3,
      lineWidth: 0.5,
      places: '0 0 1 0 5 0 5 3 1 3 1 0',
      commands: '0 0 1 0 1 1',
      powers: `${pink} ${pink} ${pink} ${pink} ${pink} ${green}`,
    },
    { kind: 3, lineWidth: 0.75, places: '1 0 3 0', powers: '1001 1001', commands: '1 1' },
    { kind: 0, lineWidth: 0, places: '3 0 4 0 4 0 5 0', powers: '1001 1001 500 500', commands: '1 1 1 1' },
  ])
})

test('the dots of a photo are drawn as wide as they are apart, on either way; a pixel left white stays white', () => {
  const program = `G0 X1 Y0
# blockConfig={"power":[0,1000],"density":10,"isVector":false}
G1 X1.048 S0 F600
G1 X1.052 S500
G1 X1.148 S0
G1 X1.152 S500
G1 X1.348 S0
G1 X1.352 S500
G1 X1.4 S0
G0 Y0.1
G1 X1.352 S0
G1 X1.348 S500
G1 X1.052 S0
G1 X1.048 S500
G1 X1 S0
`
  const [{ places, powers, kind, lineWidth }] = drawn(program)
  const moves = Array.from(powers, (power, end) => `${places[2 * end].toFixed(2)} S${power}`).slice(1)
  // At 10 dots per mm a dot has 0.1 mm but burns 0.004, so it grows by (0.1 - 0.004) / 2 = 0.048
  // on both sides: the one ending at 1.052 reaches 1.10. The unlit 0.096 to the next dot is
  // dropped, while the 0.196 over the white pixel stays, cut back to 1.348 - 0.048 = 1.30.
  expect(moves).toEqual([
    ...['1.05 S0', '1.10 S500', '1.20 S500', '1.30 S0', '1.40 S500'],
    // To the next line, and back.
    ...['1.40 S0', '1.30 S500', '1.10 S0', '1.00 S500'],
  ])
  expect(kind).toBe(2)
  expect(lineWidth).toEqual(Math.fround(0.102))
})

test('a picture with more pixels than screens have is drawn in fewer, as dark as it is', () => {
  // 600 × 1000 moves exceed the 500,000 that are drawn singly: the root of 1.2, rounded up, is 2,
  // so neighbouring pixels are merged and every second line is left out.
  const lines = 600
  const pixels = 1000
  const line = (isBack: boolean) =>
    Array.from({ length: pixels }, (_, i) => {
      const end = isBack ? pixels - 1 - i : i + 1
      return `G1 X${(end / 10).toFixed(1)} S${i % 2 ? 1000 : 200}`
    })
  const ways = [line(false), line(true)]
  const program = Array.from({ length: lines }, (_, y) => [`G0 Y${y / 10}`, ...ways[y % 2]].join('\n')).join('\n')
  const records = drawn(`G0 X0 Y0\n# blockConfig={"power":[0,1000],"density":10,"isVector":false}\n${program}\n`)
  expect(records.reduce((sum, { count }) => sum + count, 0)).toBeLessThan(320_000)
  const drawing = { area: 0, ink: 0, travel: 0 }
  for (const { count, places, powers, commands, lineWidth } of records)
    for (let i = 1; i < count; i++) {
      const [x, y, toX, toY] = places.subarray(2 * i - 2, 2 * i + 2)
      const way = Math.hypot(toX - x, toY - y)
      if (!commands[i]) drawing.travel += way
      else if (powers[i]) drawing.area += way * lineWidth
      drawing.ink += powers[i] * way * lineWidth * commands[i]
    }
  // Its lines still cover all of it, and the head goes no other ways between them.
  const { area, ink, travel } = drawing
  // 300 drawn lines of 100 mm, each 2 × 0.1 × 1.02 = 0.204 mm wide, cover 6120 mm², which is
  // 0.0102 for each pixel.
  expect(area / (lines * pixels)).toBeCloseTo(0.0102, 4)
  // 600 is the mean of the powers 200 and 1000.
  expect(Math.abs(ink / area - 600)).toBeLessThan(5)
  expect(travel).toBeLessThan(lines / 10)
})
