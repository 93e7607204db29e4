/*
 * Generates programs for domed and tapered work, replays them against a modelled material height
 * and compares the marks with the design. Heights come from formulas, which feed both the
 * simulated measurement and the replay, so a head at the wrong height shows up as paler marks. The
 * preview's point files are checked against the same lines. The tests share one folder and must
 * run in order, as the last ones need the surface, cylinder and program files that earlier ones
 * leave there.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { compareLines, comparePicture, markedOn } from '../../../machines/motion/compare'
import type { Family } from '../../../machines/motion/family'
import { Marks } from '../../../machines/motion/marks'
import { replayProgram } from '../../../machines/motion/replay'
import { estimateTime } from '../estimate-time'
import { generateGcode } from '../generate-gcode'
import type { JobParams, LaserElement } from '../manifest'
import { writePointFiles } from '../point-files'
import { fitCylinder } from './cylinders'
import { surfaceGrid } from './surfaces'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-curved-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = (name: string) => join(folder, name)

const FOCUS = 25
/** Half the beam's power is lost where the head is a tenth of a millimetre off. */
const FAMILY: Family = { words: {}, focus: { sharpAt: (height) => FOCUS - height, depth: 0.1 } }
/** The sharpness that is left half as far off. */
const SHARP = 0.8
const full = Math.round((500 * 255) / 1000)

/** Points ten millimetres apart; `skew` moves each column a little farther down. */
const measure = (columns: number, rows: number, height: (x: number, y: number) => number, skew = 0) =>
  JSON.stringify(
    Array.from({ length: columns }, (_, column) =>
      Array.from({ length: rows }, (_, row) => {
        const x = 20 + 10 * column
        const y = 10 + 10 * row + skew * column
        return { x, y, z: height(x, y) }
      }),
    ),
  )

/**
 * Writes a manifest with one element, generates its program and replays it over `material`. Values
 * in `element` and `params` replace the defaults, and one given as undefined drops out of the JSON
 * altogether. The program stays in gcode.txt, where `shown` and the time estimate read it, so both
 * belong after this call.
 */
async function burn(
  routine: string,
  element: Partial<LaserElement>,
  params: JobParams,
  material: (x: number, y: number) => number,
) {
  const head = '# blockConfig={"powerFactor":0.5,"power":[0,500],"isVector":true}\n'
  const elements = [{ id: 'a', filename: 'a.svg', power: 500, speed: 6000, head, ...element }]
  const manifest = {
    head: 'G0 F3000\nG0 X0 Y0\n',
    tail: 'G0 Z0\n',
    elements,
    params: { z_base: FOCUS, z_max: 21, ...params },
  }
  writeFileSync(file('manifest.json'), JSON.stringify(manifest))
  const outputFile = file('gcode.txt')
  await generateGcode({ inputDir: folder, outputFile, manifestName: 'manifest.json', routine })
  const text = readFileSync(outputFile, 'utf8')
  const result = replayProgram(text, { family: FAMILY, area: { width: 200, height: 200 }, material })
  expect(result.faults).toEqual([])
  return result
}

const svg = (line: number[]) => `<svg><path fill="none" d="M${line[0]} ${line[1]}L${line.slice(2).join(' ')}"/></svg>`

/** What the preview draws of the last program. */
function shown(): Marks {
  const marks = new Marks()
  const files = writePointFiles(file('gcode.txt'), file('points-'))
  for (let i = 0; i < files; i++) {
    // The copy gives the floats a buffer of their own that starts at byte 0; a Buffer may be a
    // view into a larger one.
    const floats = new Float32Array(new Uint8Array(readFileSync(file(`points-${i}`))).buffer)
    const count = (floats.length - 2) / 5
    for (let n = 0; n < count; n += 2) {
      const [x, y, toX, toY] = floats.subarray(2 * n, 2 * n + 4).map((place) => place * 1000)
      // Points come in pairs, start and end of a move, and the flag of the end point tells whether
      // the move marks.
      if (floats[4 * count + n + 1]) marks.of('beam').burnLine(x, y, toX, toY, 500)
    }
  }
  return marks
}

/**
 * Blank cells do not count. With no mark at all the result is 255, so the lines have to be
 * compared as well.
 */
const palest = (marks: Marks) =>
  markedOn(marks).cells.reduce((least, shade) => (shade ? Math.min(least, shade) : least), 255)

/** A line's points, a millimetre apart or nearer. */
const stepsOf = (line: number[]) =>
  Array.from({ length: (line.length / 2 - 1) * 100 + 1 }, (_, i) => {
    // The very last point stays in the last stretch with a share of 1: for four corners i = 300
    // gives corner 4 and (300 - 200) / 100.
    const corner = Math.min(Math.floor(i / 100), line.length / 2 - 2) * 2
    const share = (i - 50 * corner) / 100
    return [0, 1].map((axis) => line[corner + axis] + (line[corner + 2 + axis] - line[corner + axis]) * share)
  })

const same = { stray: 0, missing: 0 }

test('lines and pictures on a dome are in focus all the way', async () => {
  // The top is 20 mm high at (60, 50), just under the usual z_max of 21.
  const dome = (x: number, y: number) => Math.sqrt(150 ** 2 - (x - 60) ** 2 - (y - 50) ** 2) - 130
  writeFileSync(
    file('surface.txt'),
    surfaceGrid({ measureJson: measure(9, 9, dome, 0.5), divX: 60, divY: 60, tension: 0 }),
  )
  const params = { surfacePath: 'surface.txt' }
  // The head may only work up to a height.
  const capped = (x: number, y: number) => Math.min(dome(x, y), 15)
  // The corner at (30, 20) is about 13.9 mm high, but the middle of the first side would be over
  // 15, so the line runs both below the cap and along it.
  const line = [30, 20, 90, 20, 90, 80, 30, 20]
  writeFileSync(file('a.svg'), svg(line))
  const { marks } = await burn('genCurveGcodeSync', {}, { ...params, z_max: 15 }, capped)
  expect(compareLines(markedOn(marks), [line])).toEqual(same)
  expect(compareLines(markedOn(shown()), [line])).toEqual(same)
  expect(palest(marks)).toBeGreaterThan(SHARP * full)

  // Dark quarters lie top left and bottom right; 400 pixels on 40 mm make each 0.1 mm wide.
  const pixels = Uint8Array.from({ length: 400 * 400 }, (_, i) => (i % 400 < 200 === i < 80_000 ? 0 : 255))
  await sharp(pixels, { raw: { width: 400, height: 400, channels: 1 } }).toFile(file('p.png'))
  const photo = { filename: 'p.png', type: 'bitmap', bitmapMode: 'grayscale', x: 40, y: 30, cWidth: 40, cHeight: 40 }
  const photoHead = '# blockConfig={"power":[0,500],"isVector":false}\n'
  const { marks: burnt, seconds } = await burn(
    'genSliceGCodeSync',
    { ...photo, head: photoHead, overDist: 3 },
    params,
    dome,
  )
  const isDark = (x: number, y: number) => x > 40 && x < 80 && y > 30 && y < 70 && x < 60 === y < 50
  // Ten millimetres around the picture are compared too, so marks in the 3 mm run-up beside the
  // lines would count.
  const box = { left: 30, top: 20, right: 90, bottom: 80 }
  expect(comparePicture(burnt, box, (x, y) => (isDark(x, y) ? full : 0), 0.1 * full)).toBeLessThan(0.005)
  expect(estimateTime(file('gcode.txt')) / seconds).toBeCloseTo(1, 1)
})

test.each([false, true])('a design lies around a tapered piece that turns, arcs kept: %s', async (useSameArc) => {
  const radius = (x: number) => 24 + (x - 20) / 10
  const top = (x: number) => radius(x) - 20
  // The axis lies at y = 25 and z = -20, and the radius grows from 24 at the first column to 30 at
  // the last.
  writeFileSync(
    file('measure'),
    measure(7, 4, (x, y) => Math.sqrt(radius(x) ** 2 - (y - 25) ** 2) - 20),
  )
  await fitCylinder({ measureJson: file('measure'), surfJson: file('surface'), cylJson: file('cyl_json.txt') })
  const transform = [
    { originalKey: 'P1', targetKey: 'X', factor: 1, offset: 0 },
    { originalKey: 'P2', targetKey: 'U', factor: 1, offset: -5 },
  ]
  const line = [30, 0, 70, 0, 70, 60, 30, 0]
  writeFileSync(file('a.svg'), svg(line))
  const params = { cylJsonPath: 'cyl_json.txt', transform, useSameArc }
  const { marks } = await burn('genCylCurveGcodeSync', {}, params, top)
  expect(compareLines(markedOn(shown()), [line])).toEqual(same)
  expect(palest(marks)).toBeGreaterThan(SHARP * full)
  // The first measured point lies at 10, the axis at 25. The bed shows the piece as wide as it is at its widest.
  const toTop = 30 * Math.asin(15 / 30)
  const bedLine = stepsOf(line).flatMap(([x, y]) => {
    const way = y + 5 - 10 - toTop
    // Where arcs are kept, a thinner place must turn farther for the same length: at x = 30 the
    // radius is 25, so each millimetre shows as 30 / 25 = 1.2 on the bed.
    return [x, 25 + (useSameArc ? (way * 30) / radius(x) : way)]
  })
  expect(compareLines(markedOn(marks), [bedLine])).toEqual(same)
})

test.each([
  ['genCurveGcodeSync', { surfacePath: 'none.txt' }, 'not measured'],
  ['genCurveGcodeSync', { surfacePath: '../surface.txt' }, 'not measured'],
  ['genCurveGcodeSync', { surfacePath: 'surface.txt', z_base: undefined }, 'z_base'],
  ['genCylCurveGcodeSync', { cylJsonPath: 'cyl_json.txt' }, 'no axis turns'],
])('a head that could not follow the work is not sent out: %s %j', async (routine, params, reason) => {
  await expect(burn(routine, {}, params, () => 0)).rejects.toThrow(reason)
  // Earlier tests left a program under this name, so a refused job must not leave the old one
  // lying there either.
  expect(existsSync(file('gcode.txt'))).toBe(false)
})
