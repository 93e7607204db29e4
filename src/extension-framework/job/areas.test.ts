import { expect, test } from 'vitest'
import type { Area } from '../machine/model'
import { isInside } from './areas'

const BED: Area = { width: 400, height: 300 }

test.each<[string, Partial<Area>, [left: number, top: number, right: number, bottom: number], boolean]>([
  ['the whole bed', {}, [0, 0, 400, 300], true],
  ['rounding at each edge', {}, [-0.005, -0.005, 400.005, 300.005], true],
  ['a hundredth too far', {}, [0, 0, 400.01, 300], false],
  ['above the bed', {}, [0, -1, 10, 10], false],
  ['left of a start, within the right edge', { startX: 110 }, [109, 0, 200, 10], false],
  ['a start that is part of the width', { startX: 110 }, [110, 0, 400, 10], true],
  ['beyond the width, with a start', { startX: 110 }, [110, 0, 401, 10], false],
  ['beyond a measured end', { startY: 20, endX: 40, endY: 60 }, [0, 20, 41, 60], false],
  ['around a cylinder', { endlessSides: ['bottom'] }, [0, 0, 400, 900], true],
  ['around a cylinder, but beside it', { endlessSides: ['bottom'] }, [0, 0, 401, 900], false],
])('%s', (_, area, [left, top, right, bottom], isReached) => {
  expect(isInside({ left, top, right, bottom }, { ...BED, ...area })).toBe(isReached)
})
