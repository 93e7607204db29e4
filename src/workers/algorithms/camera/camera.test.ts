import { Resvg } from '@resvg/resvg-js'
import { describe, expect, test } from 'vitest'
import { circleCodeSectors, findPrintAnchor, readCircleCode } from './marks'
import { correctPhoto, type CalibrationGrid } from './mesh-correction'
import { calibrateAgain } from './second-calibration'

const COLUMNS = 20
const ROWS = 10

/** A lens that bends lines outwards and a camera that hangs askew; cells of the bed to pixels of the photo. */
const seen = (column: number, row: number) => {
  const x = column - COLUMNS / 2
  const y = row - ROWS / 2
  const bend = 1 - (x * x + y * y) / 2000
  return { x: 300 + 24 * (x * bend + 0.05 * y), y: 160 + 24 * (y * bend - 0.02 * x) }
}
const grid: CalibrationGrid = Array.from({ length: ROWS + 1 }, (_, row) =>
  Array.from({ length: COLUMNS + 1 }, (_, column) => seen(column, row)),
)

function draw(body: string, width: number, height: number) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${body}</svg>`
  return new Uint8ClampedArray(new Resvg(svg, { background: '#fff' }).render().pixels)
}
const dot = ({ x, y }: { x: number; y: number }, radius: number) => `<circle cx="${x}" cy="${y}" r="${radius}"/>`

test('the correction undoes what lens and angle do', () => {
  const photo = draw(dot(seen(3.5, 2.5), 4) + dot(seen(17.5, 8.5), 4), 600, 320)
  const size = { originWidth: 600, originHeight: 320, destWidth: 800, destHeight: 400, cx: 10, cy: 5 }
  const correct = (value: number) => correctPhoto({ ...size, originData: photo, points: grid, value })
  const isDark = (data: Uint8ClampedArray, x: number, y: number) => {
    const p = 4 * (y * 800 + x)
    return data[p] < 128 && data[p + 3] > 0
  }
  const flat = correct(3)
  expect(isDark(flat, 140, 100)).toBe(true)
  expect(isDark(flat, 700, 340)).toBe(true)
  expect(isDark(flat, 160, 100)).toBe(false)
  expect(isDark(flat, 700, 320)).toBe(false)
  // What lies on a plate is seen further out than it is.
  const column = (data: Uint8ClampedArray) => {
    const found = Array.from({ length: 400 }, (_, x) => x).filter((x) =>
      Array.from({ length: 400 }).some((_, y) => isDark(data, x, y)),
    )
    return found.reduce((sum, x) => sum + x, 0) / found.length
  }
  expect(column(correct(8))).toBeGreaterThan(column(flat) + 5)
})

test('a camera that was pushed finds its marks again, or says that it does not', () => {
  const push = { x: 7, y: -5 }
  const marks = [0, 10, 20].flatMap((column) => [0, 10].map((row) => seen(column, row)))
  const photo = draw(marks.map(({ x, y }) => dot({ x: x + push.x, y: y + push.y }, 3)).join(''), 600, 320)
  const moved = calibrateAgain(photo, 600, 320, grid)!
  for (const [column, row] of [
    [0, 0],
    [13, 7],
  ]) {
    const { x, y } = grid[row][column]
    expect(Math.hypot(moved[row][column].x - x - push.x, moved[row][column].y - y - push.y)).toBeLessThan(1)
  }
  const { x, y } = marks[2]
  expect(photo[4 * (Math.round(y) * 600 + Math.round(x))]).toBeLessThan(128)
  expect(calibrateAgain(draw('', 600, 320), 600, 320, grid)).toBeUndefined()
  // All are seen, but one of them is a crumb: the grid would be drawn out.
  const crumb = marks.map(({ x, y }, i) => dot({ x: x + (i ? 11 : -11), y }, 3))
  expect(calibrateAgain(draw(crumb.join(''), 600, 320), 600, 320, grid)).toBeUndefined()
})

describe('marks', () => {
  const toRgb = (rgba: Uint8ClampedArray) => Uint8Array.from(rgba.filter((_, i) => i % 4 !== 3))

  test.each([0, 48_213, 1_048_575])('the circle code of %d is read, turned as it may be', (code) => {
    const angle = (sector: number) => (sector / 36) * 2 * Math.PI + 0.7
    const at = (sector: number, radius: number) =>
      `${150 + radius * Math.cos(angle(sector))} ${150 + radius * Math.sin(angle(sector))}`
    const ring = circleCodeSectors(code)
      .map((isDark, i) => (isDark ? `M${at(i, 40)}L${at(i, 60)}L${at(i + 1, 60)}L${at(i + 1, 40)}Z` : ''))
      .join('')
    expect(readCircleCode(toRgb(draw(`${dot({ x: 150, y: 150 }, 20)}<path d="${ring}"/>`, 300, 300)), 300, 300)).toBe(
      String(code),
    )
    expect(readCircleCode(toRgb(draw(dot({ x: 150, y: 150 }, 20), 300, 300)), 300, 300)).toBe('')
  })

  test('a print is found with its direction', () => {
    const print = draw(
      dot({ x: 100, y: 80 }, 12) + dot({ x: 100, y: 128 }, 6) + '<path d="M200 20h60v40h-60z"/>',
      300,
      200,
    )
    const near = (value: number) => expect.closeTo(value, 0)
    expect(findPrintAnchor(print, 300, 200)).toEqual({ angle: near(90), cx: near(100), cy: near(80) })
    expect(findPrintAnchor(draw('', 300, 200), 300, 200)).toEqual({ angle: 0, cx: 0, cy: 0 })
  })
})
