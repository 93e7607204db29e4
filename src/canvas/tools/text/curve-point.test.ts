import { expect, test } from 'vitest'
import { bendAlong, isFarOff } from './curve-point'

test.each([
  [{ curveDir: 0 }, 46, { x: 46, y: 0 }],
  [{ curveDir: 1, curveRadius: 50 }, 30, { x: 30, y: 10 }],
  [{ curveDir: -1, curveRadius: -50 }, 30, { x: 30, y: -10 }],
  // Beyond the circle there is only its side.
  [{ curveDir: -1, curveRadius: -50 }, -60, { x: -50, y: -50 }],
])('the handle of %j goes along its arc to %d', (curve, x, expected) => {
  expect(bendAlong(curve, x)).toEqual(expected)
})

test.each([
  [{ x: 46, y: 200 }, { x: 100, y: 64 }, false],
  [{ x: 46, y: 201 }, { x: 100, y: 64 }, true],
  [{ x: 46, y: 0 }, { x: 100, y: 63 }, true],
  [{ x: 46, y: 0 }, { x: 391, y: 100 }, true],
])('a handle so far beside its text (%j) and at %j is out of reach: %s', (handle, point, expected) => {
  expect(isFarOff(handle, point, { width: 390, height: 600 }, { top: 64, right: 0, bottom: 72, left: 20 })).toBe(
    expected,
  )
})
