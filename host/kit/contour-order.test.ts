import { expect, test } from 'vitest'
import { orderAgainstSmoke } from './contour-order'

test('lines are burnt from the back on, each from its nearer end, so that no smoke lies over what is left', () => {
  const line = (...points: number[]) => ({ points, closed: false })
  const ordered = orderAgainstSmoke([line(0, 30, 50, 30), line(0, 10, 50, 10), line(50, 20, 0, 20)], [0, 0])
  expect(ordered.map(({ points }) => points)).toEqual([
    [0, 10, 50, 10],
    [50, 20, 0, 20],
    [0, 30, 50, 30],
  ])
})
