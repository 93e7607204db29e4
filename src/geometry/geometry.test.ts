import { describe, expect, test } from 'vitest'
import {
  addRectToBounds,
  asymmetricControlPoints,
  boundsToRectangle,
  calcFitScale,
  chainMatrices,
  combinePoints,
  createMatrix,
  distanceToPolygon,
  emptyBounds,
  fitSize,
  fitSizeWithin,
  formatFractionPrecision,
  getRelativeMatrix,
  MatrixBBox,
  matrixOfTransform,
  matrixToArray,
  minDistanceToDisplay,
  mirrorAngleControlPoint,
  pointInOrOnPolygon,
  pointInPolygon,
  polylineMeetsRect,
  prependWorldTransform,
  removeRepeatedPoints,
  rotateGroupByAngleMatrix,
  segmentsIntersect,
  setTransformFromMatrix,
  symmetricControlPoints,
  toFractionPrecision,
  toMatrixArray,
  toRect,
  type Matrix2D,
  type Transform,
  type TransformNode,
} from '.'

const newTransform = (): Transform => ({
  position: { x: 0, y: 0 },
  pivot: { x: 3, y: 4 },
  scale: { x: 1, y: 1 },
  skew: { x: 0, y: 0 },
  rotation: 0,
})

/** A scene node as the renderer would have it. */
class Node implements TransformNode {
  position = { x: 0, y: 0 }
  pivot = { x: 0, y: 0 }
  scale = { x: 1, y: 1 }
  skew = { x: 0, y: 0 }
  rotation = 0

  constructor(
    readonly parent: Node | null = null,
    matrix = createMatrix(),
  ) {
    setTransformFromMatrix(this, matrix)
  }

  getGlobalTransform(): Matrix2D {
    const local = matrixOfTransform(this)
    return this.parent ? chainMatrices(local, this.parent.getGlobalTransform()) : local
  }
}

const expectMatrix = (matrix: Matrix2D | undefined, expected: Matrix2D) => {
  matrixToArray(matrix!).forEach((n, i) => expect(n).toBeCloseTo(matrixToArray(expected)[i], 9))
}

describe('matrices', () => {
  test.each([
    ['plain', createMatrix(2, 0, 0, 3, 5, 6)],
    ['turned and sheared', createMatrix(0.5, 1.5, -2, 1, -7, 8)],
    ['mirrored', createMatrix(1, 0, 0, -1, 10, 20)],
    ['mirrored and turned', createMatrix(-0.6, 0.8, 0.8, 0.6, 1, 2)],
  ])('a transform keeps a %s matrix for any rotation', (_, matrix) => {
    for (const rotation of [undefined, 0, 1, -2.5]) {
      const transform = setTransformFromMatrix(newTransform(), matrix, rotation)
      expectMatrix(matrixOfTransform(transform), matrix)
      expect(transform.scale.x).toBeGreaterThan(0)
      expect(transform.scale.y).toBeGreaterThan(0)
    }
  })

  test('a display moves in the world, whatever its parent does', () => {
    const parent = new Node(new Node(null, createMatrix(2, 0, 0, 2, 5, 5)), createMatrix(0, 1, -1, 0, 3, 3))
    const child = new Node(parent, createMatrix(1, 0.2, 0, 1, 1, 1))
    const before = child.getGlobalTransform()
    const move = rotateGroupByAngleMatrix({ center: { x: 7, y: 7 }, rotation: 0 }, 30)
    prependWorldTransform(child, move)
    expectMatrix(child.getGlobalTransform(), chainMatrices(before, move))
    expectMatrix(getRelativeMatrix(child, parent), matrixOfTransform(child))
    expectMatrix(
      getRelativeMatrix(child, parent.parent),
      chainMatrices(matrixOfTransform(child), matrixOfTransform(parent)),
    )
    expect(getRelativeMatrix(child, child)).toBeUndefined()
  })

  test('the list forms', () => {
    const row = [1, 3, 5, 2, 4, 6, 0, 0, 1]
    expect(toMatrixArray([1, 2, 3, 4, 5, 6], 9)).toEqual(row)
    expect(toMatrixArray(row, 6)).toEqual([1, 2, 3, 4, 5, 6])
    expect(toMatrixArray({ a: 1, b: 0, c: 0, d: 1, e: 7, f: 9 }, 9)).toEqual([1, 0, 7, 0, 1, 9, 0, 0, 1])
    expect(() => toMatrixArray([1, 2, 3, 4])).toThrow('Invalid matrix array')
    expect(matrixToArray(createMatrix(1 / 3, 0, 0, 1, 20 / 3), { fractionPrecision: 2 })).toEqual([
      0.33, 0, 0, 1, 6.67, 0,
    ])
  })
})

test.each([
  [0.000123456, 3, '0.000123'],
  [123.456789, 3, '123.457'],
  [0.5, 0, '1'],
  [-2.5, 0, '-3'],
  [1 / 3, undefined, '0.3333333333333333'],
])('%d with precision %s is %s', (value, precision, text) => {
  expect(formatFractionPrecision(value, precision)).toBe(text)
  expect(toFractionPrecision(String(value), precision)).toBe(Number(text))
})

test.each([
  [[100, 50], { width: 20, height: 20 }, [20, 10]],
  [[100, 50], { width: 20, height: 20, fitMode: 'cover' }, [40, 20]],
  [[100, 50], { width: 20 }, [20, 10]],
  [[0, 10], { height: 20 }, [0, 20]],
  [[10, 10], { minWidth: 20 }, [20, 20]],
  [[10, 10], { maxWidth: 5, maxHeight: 8 }, [5, 5]],
  [[100, 100], { minHeight: 50, maxHeight: 10 }, [50, 50]],
])('%o fitted by %o is %o', ([width, height], options, expected) => {
  const fitted = fitSize({ width, height }, options)
  expect([fitted.width, fitted.height]).toEqual(expected)
})

test('fitting factors', () => {
  expect(calcFitScale({ width: 10, height: 10 }, { width: 25, height: 40 })).toBe(3)
  expect(calcFitScale({ width: 10, height: 10 }, { width: 5, height: 4 })).toBe(1)
  expect(fitSizeWithin(10, 20, 100, 100)).toEqual({ width: 10, height: 20 })
})

describe('boxes', () => {
  test('corners are mapped one by one', () => {
    const turned = addRectToBounds(emptyBounds(), { x: 0, y: 0, width: 4, height: 2 }, createMatrix(0, 1, -1, 0, 10, 0))
    expect(boundsToRectangle(turned)).toEqual({ x: 8, y: 0, width: 2, height: 4 })
    expect(boundsToRectangle(emptyBounds())).toEqual({ x: 0, y: 0, width: 0, height: 0 })
    expect(toRect({ left: 1, top: 2, right: 4, bottom: 6 })).toEqual({ x: 1, y: 2, width: 3, height: 4 })
  })

  test('a box with a matrix', () => {
    const matrix = createMatrix(2, 0, 0, 2, 10, 10)
    const box = new MatrixBBox({ minX: 0, minY: 0, maxX: 5, maxY: 5 }, matrix)
    matrix.tx = 999
    expect(box.getMatrixBounds()).toEqual({ minX: 10, minY: 10, maxX: 20, maxY: 20 })
    expect(box.contains({ x: 20.001, y: 15 })).toBe(true)
    expect(box.contains({ x: 20.004, y: 15 })).toBe(false)
    box.matrix = null
    expect(box.getMatrixBounds()).toEqual({ minX: 0, minY: 0, maxX: 5, maxY: 5 })
  })
})

test('default handles follow the chord of the neighbours', () => {
  const [prev, anchor, next] = [0, 4, 8].map((x) => ({ x, y: x / 2 }))
  expect(symmetricControlPoints(prev, anchor, next)).toEqual({ cp1: { x: 2, y: 1 }, cp2: { x: 6, y: 3 } })
  expect(asymmetricControlPoints(prev, anchor, next)).toEqual({ cp1: { x: 0, y: 0 }, cp2: { x: 6, y: 3 } })
  expect(asymmetricControlPoints(null, anchor, next)).toEqual({ cp1: { x: 4, y: -38 }, cp2: { x: 4, y: 22 } })
  expect(mirrorAngleControlPoint({ x: 4, y: 12 }, { x: 7, y: 2 }, anchor)).toEqual({ x: 4, y: -1 })
  expect(mirrorAngleControlPoint(anchor, { x: 7, y: 2 }, anchor)).toEqual({ x: 7, y: 2 })
})

describe('points and distances', () => {
  const square = combinePoints([0, 0, 10, 0, 10, 10, 0, 10])

  test('a line may pass a place twice', () => {
    const eight = combinePoints([0, 0, 0, 0, 2, 2, 0, 2, 2, 0, 1, 1, 2, 2, 0, 0])
    expect(removeRepeatedPoints(eight)).toHaveLength(7)
    expect(removeRepeatedPoints(eight, true)).toHaveLength(6)
  })

  test.each([
    [5, 5, true, true, true],
    [10, 5, false, false, true],
    [1e-3, 5, true, true, true],
    [11, 5, false, false, false],
  ])('(%d, %d) in a square', (x, y, inside, strictlyInside, insideOrOn) => {
    expect(pointInPolygon({ x, y }, square)).toBe(inside)
    expect(pointInPolygon({ x, y }, square, true)).toBe(strictlyInside)
    expect(pointInOrOnPolygon([0, 0, 10, 0, 10, 10, 0, 10], x, y)).toBe(insideOrOn)
  })

  test('segments', () => {
    const [a, b, c, d] = square
    expect(segmentsIntersect(a, c, b, d)).toBe(true)
    expect(segmentsIntersect(a, b, b, c)).toBe(true)
    expect(segmentsIntersect(a, b, d, c)).toBeUndefined()
    expect(distanceToPolygon({ x: 5, y: 3 }, square)).toBe(3)
    expect(distanceToPolygon({ x: 13, y: 14 }, square)).toBe(5)
  })

  test.each([
    ['through', [-5, 5, 15, 5], true],
    ['across a corner', [-1, 5, 5, -1], true],
    ['past a corner', [-6, 5, 5, -6], false],
    ['inside', [4, 4, 6, 6], true],
    ['along a side', [-5, 0, 15, 0], false],
    ['around', [-1, -1, 11, -1, 11, 11, -1, 11, -1, -1], false],
  ])('a line %s a rectangle', (_, line, expected) => {
    expect(polylineMeetsRect(line, 0, 0, 10, 10)).toBe(expected)
  })

  test.each([
    [undefined, 2],
    [1, Number.MAX_SAFE_INTEGER],
    [3, 2],
  ])('the nearest segment, tolerance %s', (tolerance, expected) => {
    expect(
      minDistanceToDisplay(
        { x: 5, y: 2 },
        [
          [0, 9, 9, 9],
          [0, 0, 10, 0],
        ],
        tolerance,
      ),
    ).toBe(expected)
  })
})
