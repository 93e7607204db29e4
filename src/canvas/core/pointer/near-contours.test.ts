import { expect, test } from 'vitest'
import { minDistanceToDisplay, PathData, pointInOrOnPolygon } from '@/geometry'
import { getContoursNear } from './near-contours'

test('a place is as far from the curves near it, and as much inside, as in the whole path', () => {
  const path = new PathData().addString('M5 5C40 -9 50 30 20 40S-9 60 9 9ZM30 20Q60 0 50 50T20 55A9 20 30 1 0 40 9Z')
  const whole = path.getContours()
  const reach = 3
  for (let x = -10; x < 70; x += 2)
    for (let y = -10; y < 70; y += 2) {
      const near = getContoursNear({ minX: x - reach, minY: y - reach, maxX: x + reach, maxY: y + reach }, path)
      const look = (contours: number[][]) => [
        minDistanceToDisplay({ x, y }, contours, reach),
        ...contours.map((contour) => pointInOrOnPolygon(contour, x, y)),
      ]
      expect(look(near)).toEqual(look(whole))
    }
  const beside = getContoursNear({ minX: 90, minY: 90, maxX: 99, maxY: 99 }, path)
  expect(beside.flat().length).toBeLessThan(whole.flat().length / 10)
})
