import { expect, test } from 'vitest'
import { boundsToRectangle, createMatrix } from '@/geometry'
import type { DisplayJSON } from '../display/types'
import { calcJSONBounds } from './outline'
import { calcFitAndAlignCenterMatrix, transformJSON } from './place'

const square = { x: 0, y: 0, width: 100, height: 100 }

test.each([
  [{ x: 0, y: 0, width: 200, height: 100 }, 'shrink', createMatrix(0.5, 0, 0, 0.5, 0, 25)],
  [{ x: 0, y: 0, width: 200, height: 100 }, 'grow', createMatrix(1, 0, 0, 1, -50, 0)],
  [{ x: 0, y: 0, width: 50, height: 50 }, 'shrink', createMatrix(1, 0, 0, 1, 25, 25)],
  [{ x: 10, y: 0, width: 50, height: 50 }, 'both', createMatrix(2, 0, 0, 2, -20, 0)],
] as const)('fits %o into a square (%s)', (source, mode, matrix) => {
  expect(calcFitAndAlignCenterMatrix(source, square, mode)).toEqual(matrix)
})

test('a picture reaches as far as its mask', () => {
  const mask = { type: 'PATH', dPath: 'M0 0H70V30H0Z', offsetX: 80, offsetY: 10 } as DisplayJSON
  const picture = { type: 'BITMAP', originWidth: 100, originHeight: 50, scale: { x: 2, y: 2 }, mask } as DisplayJSON
  expect(boundsToRectangle(calcJSONBounds(picture))).toEqual({ x: 160, y: 20, width: 40, height: 60 })
})

test('a text takes its glyphs and its font size along', () => {
  const glyph = { type: 'PATH', dPath: 'M0 0H10V10H0Z', offsetX: 30, offsetY: 20, width: 10 } as DisplayJSON
  const style = { fontSize: 12 }
  const text = { type: 'TEXT', x: 20, y: 10, offsetX: 20, offsetY: 20, width: 20, style, charJSONs: [glyph] }
  const moved = transformJSON(text as unknown as DisplayJSON, createMatrix(2, 0, 0, 3, 5, 0))
  expect(moved).toMatchObject({ x: 45, y: 30, offsetX: 45, offsetY: 60, width: 40, style: { fontSize: 36 } })
  expect(boundsToRectangle(calcJSONBounds(moved))).toEqual({ x: 65, y: 60, width: 20, height: 30 })
})
