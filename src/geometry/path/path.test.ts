/*
 * Checks path text, contours, flattening, anchors, matrices, bounds, fills and dashes. Fixed rows
 * pin exact results, while random paths compare two ways of reaching the same outline. The random
 * tests put their seed in the failure message, from which seededRandom and randomPath build the
 * same paths again. Outlines are compared with outlineDistance, which looks one way only, so the
 * order of its arguments matters.
 */
import { describe, expect, test, vi } from 'vitest'
import {
  addFlatPointsToBounds,
  combinePoints,
  createMatrix,
  CurveSegmentSettings,
  dashLine,
  emptyBounds,
  getPathBBox,
  getPathStringBounds,
  Path,
  PathData,
  pointsToPathString,
  rectToBounds,
  tessellateContours,
  type PathCommand,
  type Triangles,
} from '..'

const parse = (d: string) => new PathData().addString(d)

/** A cheap seeded generator, so that a failing path can be made again. */
function seededRandom(seed: number): () => number {
  let state = seed
  return () => {
    // The product stays below 2 ** 53 and is therefore exact; `>>> 0` then keeps its lowest 32
    // bits as an unsigned number, so the result lies from 0 up to, but not including, 1.
    state = (state * 1664525 + 1013904223) >>> 0
    return state / 2 ** 32
  }
}

describe('path text', () => {
  // Expected texts have absolute letters, with H and V written as L, T as Q and S as C. A mirrored
  // control point is twice the current point minus the last control point: after Q5,5 10,0 it is
  // 15,-5. In the first row the line after z starts from the contour's start, so l1 1 from 10,10
  // ends at 11,11.
  test.each([
    ['relative letters', 'm10 10l5 0h5v5z l1 1', 'M10,10L15,10L20,10L20,15ZL11,11'],
    ['pairs after a move', 'm1 1 2 2 3 3M0 0 5 5', 'M1,1L3,3L6,6M0,0L5,5'],
    ['compact numbers', 'M.5.5-1-1e1L+2,3.e0', 'M0.5,0.5L-1,-10L2,3'],
    ['compact arc flags', 'M0 0a5 5 0 0110 0a5,5 0 10-10,0', 'M0,0A5,5 0,0,1 10,0A5,5 0,1,0 0,0'],
    ['T after T goes on mirroring', 'M0 0Q5 5 10 0T20 0T30 0', 'M0,0Q5,5 10,0Q15,-5 20,0Q25,5 30,0'],
    ['T after a line is straight', 'M0 0L10 0T20 0', 'M0,0L10,0Q10,0 20,0'],
    [
      'S after S and after a move',
      'M0 0c0 5 10 5 10 0s10-5 10 0M0 0S1 1 2 0',
      'M0,0C0,5 10,5 10,0C10,-5 20,-5 20,0M0,0C0,0 1,1 2,0',
    ],
    ['long numbers', 'M0.12345678901234567890 1e-7', 'M0.12345678901234568,1e-7'],
    ['nothing', ' \n ', ''],
  ])('%s', (_, d, expected) => {
    expect(parse(d).toString()).toBe(expected)
  })

  test.each(['M0 0 L5', 'M0 0 X5 5', 'M0 0 A5 5 0 2 0 1 1', '5 5', 'M NaN 0'])('malformed text throws: %s', (d) => {
    const path = parse('M1 1')
    expect(() => path.addString(d)).toThrow('Invalid path data')
    // Text is added whole or not at all: even the valid "M0 0" at the head of a bad string leaves
    // no trace.
    expect(path.toString()).toBe('M1,1')
  })

  test('single commands take absolute letters only', () => {
    // Silences the expected report and records it for the check below.
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    const path = PathData.fromCommands([
      { type: 'M', values: [3, 4] },
      { type: 'H', values: [7] },
      { type: 'h', values: [7] },
    ])
    expect(path.toString()).toBe('M3,4L7,4')
    expect(log).toHaveBeenCalledWith('Invalid Command:', 'h', [7])
    log.mockRestore()
  })
})

// In the second row 10.12345 is rounded to 10.1 before the offset of 5 is added, hence 15.1. In
// the smooth row the curve ends halfway between the last two points: (10.12345 + 10) / 2 / 10 =
// 1.0061725.
test.each([
  [{}, 'M0, 0L10.123, 0L10, 5Z'],
  [{ close: false, digits: 1, offsetX: 5 }, 'M5, 0L15.1, 0L15, 5'],
  [{ scale: { x: 2, y: 5 }, digits: Infinity }, 'M0, 0L5.061725, 0L5, 1Z'],
  [{ smooth: true, scale: 10 }, 'M0, 0Q0.5061725 0 1.0061725 0.25L1, 0.5Z'],
])('points as text with %o', (options, text) => {
  expect(pointsToPathString([combinePoints([0, 0, 10.12345, 0, 10, 5])], options)).toBe(text)
  expect(pointsToPathString([], options)).toBe('M0,0')
})

describe('contours', () => {
  // Drawing on after a Z without a move starts at the closed contour's start, so the third row's
  // second part gains M5,5. A move directly after a move doesn't split, and a last move with
  // nothing drawn after it gives no contour.
  test.each([
    ['M0,0ZM3,3L4,4', ['M0,0Z', 'M3,3L4,4']],
    ['M0,0M5,5L10,10', ['M0,0M5,5L10,10']],
    ['M5,5L10,5L10,10ZL20,20', ['M5,5L10,5L10,10Z', 'M5,5L20,20']],
    ['M0,0ZZM1,1', ['M0,0Z']],
  ])('%s', (d, expected) => {
    expect([...parse(d).iterateContoursAsPathData()].map(String)).toEqual(expected)
  })

  test('a walk opens contours, drops empty lines and counts', () => {
    const path = parse('M5,5L5,5L10,5L10,10ZL20,20')
    // The line from 5,5 to 5,5 is gone. The second 5,5 comes from the Z, the third from the
    // contour that opens after it.
    expect(path.getPoints()).toEqual([5, 5, 10, 5, 10, 10, 5, 5, 5, 5, 20, 20])
    expect(path.countPoints()).toBe(6)
    // Two moves, three lines and one closing make 6 commands; the closing is also the fourth
    // straight segment.
    expect(path.toPathInfo()).toMatchObject({ commands: 6, lCurves: 4, cCurves: 0, contours: 2 })
  })
})

describe('flattening', () => {
  // The default settings give 20 for no length and stop at 2048 for a huge one. With minSegments 1
  // a length of 95 gives 10, and at scale 4 it gives 38, which is 4 * 9.5.
  test.each([
    [{}, 100, 50],
    [{ scale: 2, minSegments: null }, 100, 50],
    [{ minSegments: 1 }, 95, 10],
    [{ scale: 4, minSegments: 1 }, 95, 38],
    [{}, 200_000, 2048],
    [{}, 0, 20],
    [{ adaptive: false }, 100, 20],
  ])('%o cuts a length of %d into %d', (options, length, count) => {
    expect(new CurveSegmentSettings(options).countSegments(length)).toBe(count)
  })

  test('a tolerance holds for every kind of curve, with few points', () => {
    const tolerance = 0.02
    const circle = new PathData().circle(0, 0, 50).getPoints({ tolerance })
    let sagitta = 0
    for (let i = 2; i < circle.length; i += 2) {
      expect(Math.hypot(circle[i], circle[i + 1])).toBeCloseTo(50, 9)
      // Half the sum of two neighbours is the middle of their chord, the spot farthest from the
      // arc; its distance to the radius of 50 is the error.
      sagitta = Math.max(sagitta, 50 - Math.hypot(circle[i] + circle[i - 2], circle[i + 1] + circle[i - 1]) / 2)
    }
    // The lower limit catches a flattening that meets the tolerance by wasting points.
    expect(sagitta).toBeGreaterThan(tolerance / 2)
    expect(sagitta).toBeLessThanOrEqual(tolerance)

    for (const d of ['M0 0Q50 80 100 0', 'M0 0C0 90 100 -90 100 0']) {
      // 5000 fixed segments stand in for the true curve.
      const exact = parse(d).getPoints({ adaptive: false, defaultSegments: 5000 })
      const coarse = parse(d).getPoints({ tolerance })
      // The list holds two numbers a point, so this allows fewer than 125 points.
      expect(coarse.length).toBeLessThan(250)
      expect(outlineDistance(exact, coarse)).toBeLessThanOrEqual(tolerance)
    }
  })
})

describe('anchors and handles', () => {
  test('a curve and a square', () => {
    // The first control point belongs to the curve that arrives, the second to the one that
    // leaves. The last anchor has no curve after it, and its second handle lies on its own
    // position.
    expect(parse('M0,0C0,5 10,5 10,0').toPathEditData().contours).toMatchObject([
      [
        { position: { x: 0, y: 0 }, controlPoints: [undefined, { x: 0, y: 5 }], cpType: 'NO_MIRRORING' },
        {
          position: { x: 10, y: 0 },
          controlPoints: [
            { x: 10, y: 5 },
            { x: 10, y: 0 },
          ],
          cpType: 'NO_MIRRORING',
        },
      ],
    ])
    const square = parse('M0,0L10,0L10,10L0,10Z').toPathEditData()
    // The fifth anchor repeats the start, which is why the text below spells out L0,0 before the
    // Z.
    expect(square.contours[0]).toHaveLength(5)
    expect(square.toString()).toBe('M0,0L10,0L10,10L0,10L0,0Z')
  })

  test('a circle has four smooth anchors', () => {
    const [anchors] = new PathData().circle(0, 0, 5).toPathEditData().contours
    expect(anchors.map((anchor) => anchor.cpType)).toEqual(Array(5).fill('MIRROR_ANGLE_AND_LENGTH'))
  })

  test('random paths keep their outline on the way to anchors and back', () => {
    // A new start for each run, so that repeated runs cover other paths.
    const first = Math.floor(Math.random() * 1e9)
    for (let seed = first; seed < first + 150; seed++) {
      const path = randomPath(seededRandom(seed))
      const back = path.toPathEditData().toPathData()
      const contours = [...path.iterateContoursAsPathData()]
      const contoursBack = [...back.iterateContoursAsPathData()]
      // Comes before the loop, which reads contoursBack by the index of contours.
      expect(contoursBack.length, `seed ${seed}`).toBe(contours.length)
      contours.forEach((contour, i) => {
        const options = { adaptive: false, defaultSegments: 30 }
        const before = contour.getPoints(options)
        const after = contoursBack[i].getPoints(options)
        // Checked in both directions: one alone would miss a part that only the other outline has.
        expect(outlineDistance(before, after), `seed ${seed}: ${path}`).toBeLessThan(0.001)
        expect(outlineDistance(after, before), `seed ${seed}: ${path}`).toBeLessThan(0.001)
      })
    }
  })
})

test('a matrix maps every command, arcs included', () => {
  // The determinant, 2 * -1.5 - 0.5 * 0.3 = -3.15, is negative: the matrix mirrors as well as
  // skews, so arcs must also change their direction.
  const matrix = createMatrix(2, 0.5, 0.3, -1.5, 10, -4)
  const path = parse('M0 0L5 5Q8 0 9 4C1 2 3 4 5 6A3 7 30 1 0 9 9A2 2 0 0 1 12 9Z')
  const options = { adaptive: false, defaultSegments: 200 }
  const expected = path.getPoints(options)
  for (let i = 0; i < expected.length; i += 2) {
    // Both coordinates are read before either is overwritten, since y's new value needs the old x.
    const x = expected[i]
    const y = expected[i + 1]
    expected[i] = matrix.a * x + matrix.c * y + matrix.tx
    expected[i + 1] = matrix.b * x + matrix.d * y + matrix.ty
  }
  expect(outlineDistance(expected, path.clone().transform(matrix).getPoints(options))).toBeLessThan(0.01)
  const ellipse = new PathData().ellipse(0, 0, 1, 2).transform(createMatrix(3, 0, 0, 3, 1, 1), { fractionPrecision: 2 })
  // Scaling by 3 and moving by 1 takes the ends -1,0 and 1,0 to -2,1 and 4,1, and the radii 1 and
  // 2 to 3 and 6.
  expect(ellipse.toString()).toBe('M-2,1A3,6 0,1,1 4,1A3,6 0,1,1 -2,1')
})

/**
 * The order and number of draws decide which path a seed gives, so a change here makes seeds from
 * earlier failures useless.
 */
function randomPath(random: () => number): PathData {
  const number = () => Math.round(random() * 1000) / 10
  const numbers = (count: number) => Array.from({ length: count }, number)
  const commands: PathCommand[] = []
  for (let contour = 0; contour < 3; contour++) {
    // Later contours sometimes lack their move, which covers drawing on after a Z or straight from
    // the last point.
    if (contour === 0 || random() < 0.7) commands.push({ type: 'M', values: numbers(2) })
    const count = 1 + Math.floor(random() * 6)
    for (let i = 0; i < count; i++) {
      const type = 'LQCA'[Math.floor(random() * 4)]
      // Arc flags must be 0 or 1, so they can't come from numbers().
      const flags = [random() < 0.5 ? 0 : 1, random() < 0.5 ? 0 : 1]
      if (type === 'A') commands.push({ type, values: [...numbers(3), ...flags, ...numbers(2)] })
      else commands.push({ type, values: numbers({ L: 2, Q: 4, C: 6 }[type]!) })
    }
    if (random() < 0.5) commands.push({ type: 'Z' })
  }
  return PathData.fromCommands(commands)
}

/** The largest distance from a point of one line to the other line. */
function outlineDistance(points: number[], line: number[]): number {
  let largest = 0
  for (let i = 0; i < points.length; i += 2) {
    // Stays infinite for a line of fewer than two points, which then fails any limit.
    let nearest = Infinity
    for (let j = 2; j < line.length; j += 2) {
      const px = points[i] - line[j - 2]
      const py = points[i + 1] - line[j - 1]
      const vx = line[j] - line[j - 2]
      const vy = line[j + 1] - line[j - 1]
      // The nearest spot on the segment as a share of its length, held between its ends. For a
      // segment without length, `|| 1` turns 0 / 0 into 0, so the distance goes to its start.
      const t = Math.min(1, Math.max(0, (px * vx + py * vy) / (vx * vx + vy * vy || 1)))
      nearest = Math.min(nearest, Math.hypot(px - t * vx, py - t * vy))
    }
    largest = Math.max(largest, nearest)
  }
  return largest
}

describe('bounds', () => {
  test('a curve is smaller than its control points', () => {
    const arch = 'M0 0C0 20 10 20 10 0M50 50'
    expect(getPathStringBounds(arch)).toEqual({ x: 0, y: 0, width: 50, height: 50 })
    // The curve's top is at its middle, where the two control points weigh 3/8 each: 0.75 * 20 =
    // 15. The closing move to 50,50 draws nothing and doesn't count here.
    expect(getPathBBox(arch)).toEqual({ x: 0, y: 0, width: 10, height: 15 })
    expect(getPathBBox('')).toEqual({ x: 0, y: 0, width: 0, height: 0 })
  })

  test('random paths fill their tight bounds', () => {
    const seed = Math.floor(Math.random() * 1e9)
    // One generator serves all 100 paths, so the seed leads to a failing path only by way of those
    // before it.
    const random = seededRandom(seed)
    const matrix = createMatrix(1, 0.5, -0.3, 2, 5, 5)
    for (let i = 0; i < 100; i++) {
      const path = randomPath(random)
      const points = path.clone().transform(matrix).getPoints({ tolerance: 0.01 })
      const box = rectToBounds(getPathStringBounds(path, { matrix, isTight: true }))
      const expected = addFlatPointsToBounds(emptyBounds(), points)
      for (const side of ['minX', 'minY', 'maxX', 'maxY'] as const)
        expect(Math.abs(box[side] - expected[side]), `seed ${seed}: ${path}`).toBeLessThan(0.02)
    }
  })
})

describe('filled shapes', () => {
  // Both squares run the same way round, so their windings add up inside the inner one.
  const nested = [
    [0, 0, 10, 0, 10, 10, 0, 10],
    [3, 3, 7, 3, 7, 7, 3, 7],
  ]
  const areaOf = ({ vertices: v, elements }: Triangles) => {
    let area = 0
    for (let i = 0; i < elements.length; i += 3) {
      const a = elements[i] * 2
      const b = elements[i + 1] * 2
      const c = elements[i + 2] * 2
      // Areas are added without sign, so triangles that overlap make the sum too large instead of
      // cancelling out.
      area += Math.abs((v[b] - v[a]) * (v[c + 1] - v[a + 1]) - (v[c] - v[a]) * (v[b + 1] - v[a + 1])) / 2
    }
    return area
  }

  // Even-odd cuts the inner square out: 100 - 16 = 84. Nonzero fills it, unless its points are
  // reversed and the windings cancel. The last shape lacks a triangle of 10 * 5 / 2 = 25.
  test.each([
    ['evenodd', nested, false, 84],
    ['nonzero', nested, true, 100],
    [
      'nonzero',
      [
        nested[0],
        combinePoints(nested[1])
          .reverse()
          .flatMap((p) => [p.x, p.y]),
      ],
      false,
      84,
    ],
    ['evenodd', [[0, 0, 10, 0, 5, 5, 10, 10, 0, 10]], false, 75],
  ] as const)('%s %#', (fillRule, contours, isMiddleInside, area) => {
    const shape = new Path(
      contours.map((contour) => [...contour]),
      fillRule,
    )
    // This point lies in the inner square, or in the notch of the last shape.
    expect(shape.contains(6, 5)).toBe(isMiddleInside)
    expect(shape.contains(1, 5)).toBe(true)
    expect(shape.contains(11, 5)).toBe(false)
    expect(areaOf(tessellateContours({ contours, fillRule })!)).toBeCloseTo(area, 4)
  })

  test('a contour with a hole in its numbers is left out', () => {
    // Only the square is left; it is convex and fanned without a search, so its area is exact.
    expect(areaOf(tessellateContours({ contours: [[0, 0, NaN, 1, 5, 5], nested[0], []] })!)).toBe(100)
    expect(tessellateContours({ contours: [] })).toBeUndefined()
  })

  test.each([1, 1e-6])('a letter whose outline ends a rounding error beside its start, %d times as large', (size) => {
    // The tiny last side turns against the others, so the outline doesn't pass as convex and goes
    // to the tessellator.
    const outline = [1.02, 0.89, 1.0472, 1.4644, 1.1288, 2.0116, 1.02, 0.8900000000000001].map((n) => n * size)
    expect(areaOf(tessellateContours({ contours: [outline] })!) / size ** 2).toBeCloseTo(0.016, 3)
  })
})

// A dash is shown by the x of its first and last point. An offset of 5 uses up half of the first
// 10, which leaves 0-5, then the gap, then a full dash.
test.each([
  ['a plain pattern', [0, 0, 40, 0], { dashArray: [10, 5] }, ['0-10', '15-25', '30-40']],
  ['an offset shortens the first dash', [0, 0, 20, 0], { dashArray: [10, 5], dashOffset: 5 }, ['0-5', '10-20']],
  ['an odd pattern runs twice', [0, 0, 20, 0], { dashArray: [5] }, ['0-5', '10-15']],
  ['a pattern without length', [0, 0, 20, 0], { dashArray: [0, 0] }, ['0-20']],
])('dashes: %s', (_, line, options, expected) => {
  expect(dashLine(line, options).map((dash) => `${dash[0]}-${dash.at(-2)}`)).toEqual(expected)
})

test('a dash goes round corners, a closed line begins in the middle of its closing side', () => {
  const dashes = dashLine([0, 0, 10, 0, 10, 10, 0, 10, 0, 0], { dashArray: [10, 10], isClosed: true })
  // Starting at 0,5, the first dash spends 5 on reaching the corner and 5 beyond it; the gap then
  // ends at 10,5.
  expect(dashes).toEqual([
    [0, 5, 0, 0, 5, 0],
    [10, 5, 10, 10, 5, 10],
  ])
})
