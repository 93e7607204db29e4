import { expect, test } from 'vitest'
import { detectMatrixGrid } from './find-grid'
import { pullCorner, resize } from './placement'
import { createTestCard, placeTestCard } from './test-card'

const PARAMS = { row: 2, col: 3, powerRange: { min: 10, max: 100 }, speedRange: { min: 20, max: 61 } }

test('a test card fills its place: power rises to the right, speed to the top', async () => {
  const card = await createTestCard(PARAMS, { processingType: 'FILL_VECTOR_ENGRAVING', machine: 'TK2', power: '10 W' })
  expect([card.powers, card.speeds]).toEqual([
    [10, 55, 100],
    [61, 20],
  ])
  const items = await placeTestCard(card, { x: 50, y: 20, size: 90 })
  const frame = items.find(({ id }) => id === card.frame)!
  expect([frame.x, frame.y, frame.width, frame.height].map(Math.round)).toEqual([50, 20, 90, 90])
  const place = (id: string) => items.find((item) => item.id === id)!
  const [[first, second], [below]] = card.cells
  expect(place(second).x).toBeGreaterThan(place(first).x)
  expect(place(below).y).toBeGreaterThan(place(first).y)
  const title = items.filter(({ text }) => text).map(({ text }) => text)
  expect(title).toContain('Engrave Test-Quorvel TK2-10 W')
  // Without a font file most letters have no outline.
  for (const { x, y, width, height } of items.filter((item) => item.width > 0)) {
    expect(Math.min(x - 50, y - 20)).toBeGreaterThanOrEqual(-0.01)
    expect(Math.max(x + width - 140, y + height - 110)).toBeLessThanOrEqual(0.01)
  }
})

test('squares that were too faint to be found are filled in, also on a tilted photo', () => {
  const tilt = 0.04
  const box = (row: number, column: number) => {
    const [x, y] = [20 + column * 30 - row * 30 * tilt, 40 + row * 30 + column * 30 * tilt]
    return [x, y, x + 20, y + 20]
  }
  const whole = [0, 1, 2, 3].flatMap((row) => [0, 1, 2, 3, 4].map((column) => box(row, column)))
  const faint = new Set([0, 1, 5, 10, 15, 7])
  const found = whole.filter((_, i) => !faint.has(i))
  const grid = detectMatrixGrid({ row: 4, col: 5 }, found)
  expect(grid).toHaveLength(20)
  for (const [x, y] of whole) expect(grid.filter((cell) => Math.hypot(cell[0] - x, cell[1] - y) < 6)).toHaveLength(1)
})

test('a placed card stays on the bed and keeps its shape', () => {
  const bed = { width: 400, height: 300 }
  const card = { x: 100, y: 100, size: 90 }
  expect(resize({ ...card, x: 310 }, bed, 500)).toEqual({ x: 130, y: 30, size: 270 })
  expect(pullCorner(card, bed, 'left-top', -10, -2)).toEqual({ x: 98, y: 98, size: 92 })
  expect(pullCorner(card, bed, 'left-top', 10, 2)).toEqual({ x: 110, y: 110, size: 80 })
  expect(pullCorner(card, bed, 'right-bottom', 900, 0)).toEqual({ ...card, size: 200 })
  expect(pullCorner(card, bed, 'right-top', -80, 0)).toEqual({ x: 100, y: 165, size: 25 })
})
