import { expect, test } from 'vitest'
import type { PointRecord } from './point-file'
import { waysBetween } from './scan-lines'

test('the way back from a burnt line is no burnt line, wherever it begins', () => {
  const record = {
    count: 4,
    places: new Float32Array([0, 0, 10, 0, 0, 1, 10, 1]),
    distances: new Float32Array([0, 10, 20, 30]),
    powers: new Float32Array([0, 0.5, 0, 0.5]),
    commands: new Float32Array([0, 1, 0, 1]),
  } as PointRecord
  const { count, places, distances, powers, commands } = waysBetween(record)
  expect({ count, places: [...places], distances: [...distances] }).toEqual({
    count: 2,
    places: [10, 0, 0, 1],
    distances: [10, 20],
  })
  expect([...powers, ...commands]).toEqual([0, 0, 0, 0])
})
