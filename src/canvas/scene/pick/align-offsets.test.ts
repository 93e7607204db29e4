/*
 * Checks the targets for three boxes that are given out of their order from left to right, and
 * that two items get no targets when distributed.
 */
import { expect, test } from 'vitest'
import type { Rect } from '@/geometry'
import { ALIGN_TYPE, calcAlignOffsets } from './align-offsets'

const box = (x: number, y: number, width = 10) => ({ x, y, width, height: 10 })
const boxes: Record<string, Rect> = { c: box(100, 8), a: box(0, 0), b: box(20, 4) }
const items = Object.keys(boxes).map((id) => ({ id, groupTag: id }))
const cusCalcGroupBounds = (item: (typeof items)[number] | typeof items) => boxes[[item].flat()[0].id]

// Together the boxes span 110 by 18. The right side gives 110 - 10 = 100, the middle (18 - 10) / 2
// = 4, and distribution leaves gaps of (110 - 30) / 2 = 40.
test.each([
  [ALIGN_TYPE.RIGHT, { a: { worldTargetX: 100 }, b: { worldTargetX: 100 }, c: { worldTargetX: 100 } }],
  [ALIGN_TYPE.HORIZONTAL_CENTER, { a: { worldTargetY: 4 }, b: { worldTargetY: 4 }, c: { worldTargetY: 4 } }],
  [ALIGN_TYPE.HORIZONTAL_DISTRIBUTE, { a: { worldTargetX: 0 }, b: { worldTargetX: 50 }, c: { worldTargetX: 100 } }],
])('%s', (alignType, targets) => {
  // A copy goes in, because distribution sorts the array it is given.
  expect(Object.fromEntries(calcAlignOffsets([...items], { alignType, cusCalcGroupBounds }))).toEqual(targets)
})

test('two items cannot be distributed', () => {
  const alignType = ALIGN_TYPE.HORIZONTAL_DISTRIBUTE
  expect(calcAlignOffsets(items.slice(0, 2), { alignType, cusCalcGroupBounds }).size).toBe(0)
})
