import { expect, test, vi } from 'vitest'
import { getPathBBox } from '@/geometry'
import { outlineOf, type ShapeType } from './shapes'
import { useMarking } from './use-marking'

const FEW = 'device.bz1.not_enough_points'
const FLAT = 'device.bz1.same_line_points3'

test.each<[ShapeType, points: number[][], result: number | string]>([
  [
    'RECT',
    [
      [5, 5],
      [90, 9],
      [1, 2],
    ],
    2,
  ],
  [
    'RECT',
    [
      [5, 5],
      [9, 9],
      [5, 5],
    ],
    FEW,
  ],
  [
    'LINE',
    [
      [5, 5],
      [5, 5],
    ],
    FEW,
  ],
  [
    'POLYGON',
    [
      [0, 0],
      [9, 0],
      [9, 9],
    ],
    4,
  ],
  [
    'CIRCLE',
    [
      [0, 0],
      [10, 0],
    ],
    FEW,
  ],
  [
    'CIRCLE',
    [
      [0.1, 0.1],
      [0.2, 0.2],
      [0.7, 0.7],
    ],
    FLAT,
  ],
  [
    'CIRCLE',
    [
      [0, 0],
      [10, 0],
      [0, 10],
    ],
    3,
  ],
])('%s of %j', (type, places, result) => {
  const tell = vi.fn()
  const marking = useMarking({ showToast: tell }, [])
  marking.chosen.value = type
  for (const [x, y] of places) marking.record({ x, y })
  marking.endShape()
  expect(marking.isMarking.value).toBe(false)
  expect(marking.shapes.value[0]?.points.length ?? tell.mock.calls[0][0]).toBe(result)
})

test('a circle goes through its three points', () => {
  const points = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 0, y: 10 },
  ]
  const { x, y, width, height } = getPathBBox(outlineOf({ type: 'CIRCLE', points }))
  const side = 10 * Math.SQRT2
  const corner = 5 - side / 2
  for (const [value, wanted] of [
    [x, corner],
    [y, corner],
    [width, side],
    [height, side],
  ])
    expect(value).toBeCloseTo(wanted, 3)
})
