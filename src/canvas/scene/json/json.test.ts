import { expect, test, vi } from 'vitest'
import { boundsToRectangle, createMatrix } from '@/geometry'
import type { DisplayJSON } from '../display/types'
import type { TextStyle } from '../text/types'
import { batchCreateByJSON } from './batch'
import { BATCH_CREATE_TYPE } from './batch-creator'
import { copiesAt } from './motif'
import { getCanvasDataByJSON } from './job-data'
import { calcJSONBounds, calcJSONGroupBounds } from './outline'
import { calcFitAndAlignCenterMatrix, transformJSON } from './place'
import { completeTextJSON } from './text'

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

test('a text template gets its size, and glyphs that begin at its place', () => {
  const text = completeTextJSON({ text: 'HE', x: 5, y: 7, style: { fontSize: 36 } as TextStyle })
  expect(text).toMatchObject({
    type: 'TEXT',
    scale: { x: 0.5, y: 0.5 },
    charJSONs: [{ type: 'PATH' }, { type: 'PATH' }],
  })
  const { x, y } = boundsToRectangle(calcJSONBounds(text))
  expect(x).toEqual(expect.closeTo(5))
  expect(y).toEqual(expect.closeTo(7))
})

test('a motif comes to lie on other places as it lies on its own', () => {
  const record = { id: 'a', type: 'RECT', x: 12, y: 20, width: 10, height: 4, angle: 5 } as DisplayJSON
  const [[copy], [turned]] = copiesAt({ x: 10, y: 20, records: [record] }, [
    { x: 50, y: 60, angle: 0 },
    { x: 50, y: 60, angle: 90 },
  ])
  expect(copy).toMatchObject({ sourceId: 'a', x: 52, y: 60, angle: expect.closeTo(5) })
  expect(turned).toMatchObject({ x: expect.closeTo(50), y: expect.closeTo(62), angle: expect.closeTo(95) })
  expect(turned.id).not.toBe(copy.id)
})

test('a grid with its title is fitted into an area, and goes to a job without a canvas', async () => {
  const cell = { id: 'cell', type: 'RECT', x: 0, y: 0, offsetX: 0, offsetY: 0, width: 10, height: 10 } as DisplayJSON
  const axis = { direction: 1, title: 'HELLO', label: ['H', 'E'] }
  const label = { fontSizeScale: 0, subTitleScale: 0, coordinateSpace: 2, coordinateLabelSpace: 2 }
  const { displayJSONs, matrixResult, descriptionResult } = batchCreateByJSON({
    jsons: [{ ...cell, isClosePath: true }],
    type: BATCH_CREATE_TYPE.LINER,
    params: {
      colNum: 2,
      rowNum: 2,
      colSpace: 2,
      rowSpace: 2,
      title: 'HELLO',
      xCoordinate: axis,
      yCoordinate: axis,
      label: { ...label, minFontSize: 3, minSubTitleSize: 4 },
    },
    fitArea: { x: 50, y: 50, width: 20, height: 40 },
  })
  expect(matrixResult.flat()).toEqual(displayJSONs.slice(0, 4).map(({ id }) => id))
  expect(descriptionResult).toHaveLength(7)
  const whole = boundsToRectangle(calcJSONGroupBounds(displayJSONs))
  expect(whole.width).toBeCloseTo(20)
  expect(whole.y + whole.height / 2).toBeCloseTo(70)

  // A picture cannot be drawn here; the others do not suffer from it.
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  const picture = { ...cell, type: 'BITMAP' } as DisplayJSON
  const items = await getCanvasDataByJSON({ displayJSONs: [picture, ...displayJSONs], vectorAsNoFill: true })
  expect(items.map(({ id }) => id)).toEqual(displayJSONs.map(({ id }) => id))
  expect(items[0].path).toMatch(/^M[\d.]+, [\d.]+(L[\d.]+, [\d.]+){3,4}Z$/)
  expect(items.at(-1)!.path!.match(/M/g)).toHaveLength(6)
})
