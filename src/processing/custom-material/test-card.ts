import { PROCESSING_TYPE } from '@/common/enums'
import { newId } from '@/common/ids'
import { boundsToRectangle } from '@/geometry'
import { DISPLAY_TYPE, type DisplayJSON } from '@/canvas/scene/display/types'
import { batchCreateByJSON } from '@/canvas/scene/json/batch'
import { BATCH_CREATE_TYPE } from '@/canvas/scene/json/batch-creator'
import { getCanvasDataByJSON, type JSONJobItem } from '@/canvas/scene/json/job-data'
import { calcJSONGroupBounds } from '@/canvas/scene/json/outline'
import { calcFitAndAlignCenterMatrix, transformJSON } from '@/canvas/scene/json/place'
import { TextLayout } from '@/canvas/scene/text/layout'
import { completeTextStyle } from '@/canvas/scene/text/style'
import { spread } from '@/extension-framework/screens/parameters/matrix/matrix'
import type { MatrixParams } from '../materials/config-lists'
import type { Square } from './placement'

/** A grid of squares that are burnt with more power from left to right and faster from bottom to top. */
export interface TestCard {
  processingType: string
  displays: DisplayJSON[]
  /** Ids of the squares by rows from the top. */
  cells: string[][]
  /** Ids of the texts, and of the frame around it all. */
  texts: string[]
  frame: string
  /** By columns, and by rows from the top. */
  powers: number[]
  speeds: number[]
}

export const DEFAULT_MATRIX_PARAMS: Omit<MatrixParams, 'speedRange'> = {
  row: 5,
  col: 5,
  powerRange: { min: 10, max: 100 },
}

/** Millimetres, before the card is fitted into its place. */
const CELL = 10
const GAP = 5
/** The card's share of its frame. */
const INNER = 0.85

const AXIS_TITLES = ['Power(%)', 'Speed(mm/s)']
const KINDS: Record<string, string> = { FILL_VECTOR_ENGRAVING: 'Engrave', VECTOR_CUTTING: 'Cut' }
const upright = { angle: 0, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
const square = (x: number, y: number, size: number, isFill: boolean) =>
  ({
    ...{ ...upright, id: newId(), type: DISPLAY_TYPE.RECT, isClosePath: true, isFill },
    ...{ x, y, offsetX: x, offsetY: y, width: size, height: size },
  }) as DisplayJSON

/** `machine` and `power` stand in the card's title. */
export async function createTestCard(
  { row, col, powerRange, speedRange }: MatrixParams,
  { processingType, machine, power }: { processingType: string; machine: string; power: string },
): Promise<TestCard> {
  const powers = col > 1 ? spread(powerRange.min, powerRange.max, col) : [powerRange.max]
  const speeds = spread(speedRange.min, speedRange.max, row).reverse()
  const textScale = 0.4 + 0.26 * (Math.max(row, col, 4) - 1)
  const isFill = processingType === PROCESSING_TYPE.FILL_VECTOR_ENGRAVING
  const title = `${KINDS[processingType] ?? 'Score'} Test-Quorvel ${machine}${power && `-${power}`}`
  await TextLayout.preloadFontAndGlyphs([title, AXIS_TITLES.join(''), '0123456789'], completeTextStyle())
  const card = batchCreateByJSON({
    jsons: [square(0, 0, CELL, isFill)],
    type: BATCH_CREATE_TYPE.LINER,
    params: {
      ...{ rowNum: row, colNum: col, rowSpace: GAP, colSpace: GAP },
      title,
      xCoordinate: { direction: 1, label: powers, title: AXIS_TITLES[0] },
      yCoordinate: { direction: 0, label: speeds, title: AXIS_TITLES[1] },
      label: {
        ...{ subTitleScale: 0, fontSizeScale: 0, coordinateSpace: 4, coordinateLabelSpace: 4 },
        minFontSize: 1.5 * textScale,
        minSubTitleSize: (row * col === 1 ? 3 : 3.9) * textScale,
      },
    },
  })
  for (const display of card.displayJSONs) if (display.type === DISPLAY_TYPE.TEXT) display.isFill = true
  const { x, y, width, height } = boundsToRectangle(calcJSONGroupBounds(card.displayJSONs))
  const side = Math.max(width, height) / INNER
  const frame = square(x - (side - width) / 2, y - (side - height) / 2, side, false)
  return {
    ...{ processingType, powers, speeds, frame: frame.id },
    displays: [...card.displayJSONs, frame],
    cells: card.matrixResult,
    texts: card.descriptionResult,
  }
}

/** What a job needs of the card in its place. */
export function placeTestCard({ displays }: TestCard, { x, y, size }: Square): Promise<JSONJobItem[]> {
  const frame = boundsToRectangle(calcJSONGroupBounds([displays.at(-1)!]))
  const matrix = calcFitAndAlignCenterMatrix(frame, { x, y, width: size, height: size })
  return getCanvasDataByJSON({
    displayJSONs: displays.map((display) => transformJSON(structuredClone(display), matrix)),
    vectorAsNoFill: true,
    pathOptions: { optimizePathInterpolation: true, keepCurve: true },
  })
}
