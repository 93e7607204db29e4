/*
 * Checks at which stop a dragged panel settles.
 */
import { expect, test } from 'vitest'
import { nearestAnchor } from './anchors'

// From 100 to 280 a quarter is 45, so 50 moves on and 30 falls back.
test.each([
  ['a quarter of the way up', 150, 100, 280],
  ['a little way up', 130, 100, 100],
  ['past the next stop', 400, 100, 480],
  ['a quarter of the way down', 220, 280, 100],
  ['beyond the last stop', 500, 480, 480],
  ['from outside', 300, undefined, 280],
])('a panel dragged %s comes to rest at a stop', (_, height, from, rest) => {
  expect(nearestAnchor([100, 280, 480], height, from)).toBe(rest)
})
