import { PROCESSING_TYPE } from '@/common/enums'
import { newId } from '@/common/ids'
import { boundsToRectangle } from '@/geometry'
import { DISPLAY_TYPE, type DisplayJSON } from '@/canvas/scene/display/types'
import { batchCreateByJSON } from '@/canvas/scene/json/batch'
import { BATCH_CREATE_TYPE, type BatchLabelLayout } from '@/canvas/scene/json/batch-creator'
import { getCanvasDataByJSON, type JSONJobItem } from '@/canvas/scene/json/job-data'
import { calcJSONGroupBounds } from '@/canvas/scene/json/outline'
import { calcFitAndAlignCenterMatrix, transformJSON } from '@/canvas/scene/json/place'
import { TextLayout } from '@/canvas/scene/text/layout'
import { completeTextStyle } from '@/canvas/scene/text/style'
import { fillPathSvg, strokePathSvg, svgDocument } from '@/extension-framework/job/svg-text'
import { spreadEvenly } from '@/extension-framework/screens/parameters/matrix/matrix'
import type { MatrixParams } from '../materials/config-lists'
import type { Box } from './find-grid'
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
  /** Powers by columns, speeds by rows from the top. */
  powers: number[]
  speeds: number[]
  /** Name of the light source that burns it, where the machine has several. */
  light?: string
  /** Thickness of the material on which it is burnt (mm), where the user has told it. */
  thickness?: number | null
  /** Parameters from which the card was made. */
  order: [MatrixParams, CardAbout]
}

/** `machine` and `power` stand in the card's title. */
interface CardAbout extends Pick<TestCard, 'light'> {
  processingType: string
  machine: string
  power: string
}

/** Lengths are in millimetres. */
interface CardLook {
  gap: number
  label: BatchLabelLayout
  /** Least length of the frame's sides. */
  frame: number
}

export const DEFAULT_MATRIX_PARAMS: Omit<MatrixParams, 'speedRange'> = {
  row: 5,
  col: 5,
  powerRange: { min: 10, max: 100 },
}

/** Millimetres, before the card is fitted into its place. */
const CELL = 10
/** The card's share of its frame. */
const INNER = 0.85

const AXIS_TITLES = ['Power(%)', 'Speed(mm/s)']
const KINDS: Record<string, string> = { FILL_VECTOR_ENGRAVING: 'Engrave', VECTOR_CUTTING: 'Cut' }
const upright = { angle: 0, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
const drawSquare = (x: number, y: number, size: number, isFill: boolean) =>
  ({
    ...upright,
    id: newId(),
    type: DISPLAY_TYPE.RECT,
    isClosePath: true,
    isFill,
    x,
    y,
    offsetX: x,
    offsetY: y,
    width: size,
    height: size,
  }) as DisplayJSON

/** Fills its place on the bed, so that its texts grow with the number of its squares. */
function lookOnBed({ row, col }: MatrixParams): CardLook {
  const textScale = 0.4 + 0.26 * (Math.max(row, col, 4) - 1)
  const label = {
    subTitleScale: 0,
    fontSizeScale: 0,
    coordinateSpace: 4,
    coordinateLabelSpace: 4,
    minFontSize: 1.5 * textScale,
    minSubTitleSize: (row * col === 1 ? 3 : 3.9) * textScale,
  }
  return { gap: 5, label, frame: 0 }
}

/** A small one is not enlarged, and its texts are for the screen of a machine. */
const lookOnMachine = (frame: number): CardLook => ({
  label: {
    subTitleScale: 0,
    fontSizeScale: 0.2,
    coordinateSpace: 5,
    coordinateLabelSpace: 5,
    minFontSize: 3.95,
    minSubTitleSize: 5.5,
  },
  gap: 4,
  frame,
})

export async function createTestCard(
  matrix: MatrixParams,
  about: CardAbout,
  look = lookOnBed(matrix),
): Promise<TestCard> {
  const { row, col, powerRange, speedRange } = matrix
  const { processingType, machine, power, light } = about
  const powers = col > 1 ? spreadEvenly(powerRange.min, powerRange.max, col) : [powerRange.max]
  const speeds = spreadEvenly(speedRange.min, speedRange.max, row).reverse()
  const isFill = processingType === PROCESSING_TYPE.FILL_VECTOR_ENGRAVING
  const title = `${KINDS[processingType] ?? 'Score'} Test-Quorvel ${machine}${power && `-${power}`}`
  await TextLayout.preloadFontAndGlyphs([title, AXIS_TITLES.join(''), '0123456789'], completeTextStyle())
  const card = batchCreateByJSON({
    jsons: [drawSquare(0, 0, CELL, isFill)],
    type: BATCH_CREATE_TYPE.LINER,
    params: {
      rowNum: row,
      colNum: col,
      rowSpace: look.gap,
      colSpace: look.gap,
      title,
      xCoordinate: { direction: 1, label: powers, title: AXIS_TITLES[0] },
      yCoordinate: { direction: 0, label: speeds, title: AXIS_TITLES[1] },
      label: look.label,
    },
  })
  for (const display of card.displayJSONs) if (display.type === DISPLAY_TYPE.TEXT) display.isFill = true
  const { x, y, width, height } = boundsToRectangle(calcJSONGroupBounds(card.displayJSONs))
  const side = Math.max(look.frame, Math.max(width, height) / INNER)
  const frame = drawSquare(x - (side - width) / 2, y - (side - height) / 2, side, false)
  return {
    processingType,
    light,
    powers,
    speeds,
    frame: frame.id,
    displays: [...card.displayJSONs, frame],
    cells: card.matrixResult,
    texts: card.descriptionResult,
    order: [matrix, about],
  }
}

/** Where the squares lie by rows, in a frame of this length. */
export function squaresIn({ displays, cells }: TestCard, length: number): Box[] {
  const boxOf = (display: DisplayJSON) => boundsToRectangle(calcJSONGroupBounds([display]))
  const frame = boxOf(displays.at(-1)!)
  const scale = length / frame.width
  return cells.flat().map((id) => {
    const { x, y, width, height } = boxOf(displays.find((display) => display.id === id)!)
    return [x - frame.x, y - frame.y, x + width - frame.x, y + height - frame.y].map((edge) => edge * scale)
  })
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

/** The address of a picture, for machines that show what they are about to burn in a frame of this length. */
export async function drawTestCard({ order }: TestCard, frame: number): Promise<string> {
  const items = await placeTestCard(await createTestCard(...order, lookOnMachine(frame)), { x: 0, y: 0, size: frame })
  const lines = items.map(({ path = '', isFill, fillRule }) => (isFill ? fillPathSvg : strokePathSvg)(path, fillRule))
  return `data:image/svg+xml,${encodeURIComponent(svgDocument([0, 0, frame, frame], lines.join('\n')))}`
}
