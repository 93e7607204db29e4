import { afterAll, beforeAll, expect, test } from 'vitest'
import { preprocessDxf } from '@/workers/dxf/convert'
import { toMillimetres } from '@/workers/dxf/dxf-helper'
import { drawing, DRAWINGS } from '@/workers/dxf/test-drawings'
import { openModule, type ModulePage } from './canvas-page'

let canvas: ModulePage<typeof import('./pages/drawings')>
beforeAll(async () => {
  canvas = await openModule('pages/drawings.ts')
})
afterAll(() => canvas?.close())

const READERS = ['old', 'new'] as const

async function importDxf(text: string, parser: (typeof READERS)[number]): Promise<number[][]> {
  const result = await preprocessDxf({ text, options: { parser, precision: 0.01 } })
  return canvas.call('importBoxes', toMillimetres(result))
}

test.each(DRAWINGS)('a drawing of $name comes onto the canvas at its size', async ({ name, text, width, height }) => {
  // The reader that keeps splines as curves leaves hatches out.
  for (const parser of name === 'hatches' ? (['old'] as const) : READERS) {
    const boxes = await importDxf(text, parser)
    const reach = (at: 0 | 1) => Math.max(...boxes.map((box) => box[at] + box[at + 2]))
    expect([reach(0), reach(1)], parser).toEqual([expect.closeTo(width, 0), expect.closeTo(height, 0)])
  }
})

/** Each with a line from 0, 0 to 100, 50 as its frame; places are counted from the upper left corner. */
const frame = ['LINE', 10, 0, 20, 0, 11, 100, 21, 50]
const hole = ['CIRCLE', 10, 1, 20, 1, 40, 1]
const behind = [210, 0, 220, 0, 230, -1]
const half = Math.SQRT1_2
const round = [1, half, 1, half, 1, half, 1, half, 1].flatMap((weight) => [41, weight])
const corners = [20, 10, 20, 20, 10, 20, 0, 20, 0, 10, 0, 0, 10, 0, 20, 0, 20, 10]

test.each([
  {
    name: 'an array of a block in rows and columns, turned',
    entities: [['INSERT', 2, 'hole', 10, 50, 20, 10, 41, 2, 42, 2, 50, 90, 70, 3, 71, 2, 44, 10, 45, 20]],
    boxes: [0, 20].flatMap((left) => [0, 10, 20].map((up) => [46 - left, 36 - up, 4, 4])),
  },
  {
    name: 'a circle stored as a weighted spline',
    entities: [
      [
        ...[
          'SPLINE',
          70,
          13,
          71,
          2,
          72,
          12,
          73,
          9,
          ...[0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4].flatMap((knot) => [40, knot]),
        ],
        ...round,
        ...corners.flatMap((value, i) => [i % 2 ? 20 : 10, value]),
      ],
    ],
    boxes: [[0, 30, 20, 20]],
  },
  {
    name: 'mirrored blocks and shapes',
    entities: [
      ['INSERT', 2, 'hole', 10, -50, 20, 10, ...behind],
      ['LWPOLYLINE', 90, 2, 70, 1, 10, -20, 20, 10, 42, 1, 10, -20, 20, 20, ...behind],
      ['ARC', 10, -70, 20, 10, 40, 5, 50, 270, 51, 90, ...behind],
    ],
    boxes: [
      [48, 38, 2, 2],
      [15, 30, 5, 10],
      [65, 35, 5, 10],
    ],
  },
  {
    name: 'mirrored areas',
    // The reader that keeps splines as curves leaves areas out.
    readers: ['old'] as const,
    entities: [
      ['SOLID', 10, -10, 20, 0, 11, -20, 21, 0, 12, -10, 22, 5, 13, -20, 23, 5, ...behind],
      [
        ...['HATCH', 10, 0, 20, 0, ...behind, 2, 'SOLID', 70, 1, 71, 0, 91, 1, 92, 1, 93, 2],
        ...[72, 2, 10, -50, 20, 20, 40, 5, 50, 270, 51, 90, 73, 1, 72, 1, 10, -50, 20, 25, 11, -50, 21, 15, 97, 0],
      ],
    ],
    boxes: [
      [10, 45, 10, 5],
      [45, 25, 5, 10],
    ],
  },
])('DXF: $name', async ({ entities, boxes, readers = READERS }) => {
  const text = drawing({ unit: 4, blocks: { hole: [0, 0, hole] }, entities: [frame, ...entities] })
  for (const parser of readers) expect((await importDxf(text, parser)).slice(1), parser).toEqual(boxes)
})
