import { newId } from '@/common/ids'
import { mapPoint, rotationAbout, translation, type Rect } from '@/geometry'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../display/types'
import { measureTextJSON } from '../text/metrics'
import { mmToPT } from '../text/units'
import { movedCopy } from './motif'

export const BATCH_CREATE_TYPE = { LINER: 'createLinerArrays', RADIAL: 'createRadialArrays' } as const
export type BatchType = (typeof BATCH_CREATE_TYPE)[keyof typeof BATCH_CREATE_TYPE]

/** One side of a grid with its labels. */
interface BatchAxis {
  /** 0: above the grid, or left of it. */
  direction: number
  title: string
  label: (string | number)[]
}

/** Lengths in millimetres, scales as shares of a cell's shorter side. */
export interface BatchLabelLayout {
  fontSizeScale: number
  subTitleScale: number
  coordinateSpace: number
  coordinateLabelSpace: number
  minFontSize: number
  minSubTitleSize: number
}

interface LinearParams {
  colNum: number
  rowNum: number
  colSpace: number
  rowSpace: number
  title?: string
  xCoordinate?: BatchAxis
  yCoordinate?: BatchAxis
  label?: BatchLabelLayout
}

interface RadialParams {
  x: number
  y: number
  copies: number
  /** Degrees. */
  start: number
  step: number
  rotateSelf: boolean
}

export type BatchParams = LinearParams | RadialParams

const FONT_FAMILY = 'Lato'
const TEXT_COLOURS = ['layerColor', 'layerTag', 'lineColor', 'fillColor', 'originColor', 'visible'] as const

/** Multiplies records into grids and rings. */
export class BatchCreator {
  /** The first copy of each cell of the last grid, row by row. */
  matrixResult: string[][] = []
  /** The texts around the grids, in the order of their creation; the last is the latest title. */
  descriptionResult: string[] = []

  /** A list of copies for each place, then one list for each text. */
  create(type: BatchType, sources: readonly DisplayJSON[], area: Rect, params: BatchParams): DisplayJSON[][] {
    if (type === BATCH_CREATE_TYPE.LINER) return this.createLinerArrays(sources, area, params as LinearParams)
    if (type === BATCH_CREATE_TYPE.RADIAL) return this.createRadialArrays(sources, area, params as RadialParams)
    return []
  }

  createLinerArrays(sources: readonly DisplayJSON[], area: Rect, params: LinearParams): DisplayJSON[][] {
    const { colNum, rowNum, colSpace, rowSpace } = params
    const rows = Array.from({ length: rowNum }, (_, row) =>
      Array.from({ length: colNum }, (_, column) =>
        sources.map((source) =>
          movedCopy(source, translation(column * (area.width + colSpace), row * (area.height + rowSpace))),
        ),
      ),
    )
    this.matrixResult = rows.map((cells) => cells.flatMap(([first]) => (first ? [first.id] : [])))
    return [...rows.flat(), ...this.createDescriptionArrays(sources, area, params)]
  }

  createRadialArrays(sources: readonly DisplayJSON[], area: Rect, params: RadialParams): DisplayJSON[][] {
    const { copies, start, step, rotateSelf } = params
    const middle = { x: area.x + area.width / 2, y: area.y + area.height / 2 }
    return Array.from({ length: copies }, (_, i) => {
      const turn = rotationAbout(params, ((start + step * i) * Math.PI) / 180)
      const target = mapPoint(turn, middle.x, middle.y)
      const matrix = rotateSelf ? turn : translation(target.x - middle.x, target.y - middle.y)
      return sources.map((source) => movedCopy(source, matrix))
    })
  }

  /** Title, axis titles and labels; only when all of them are given. */
  createDescriptionArrays(
    [source]: readonly DisplayJSON[],
    area: Rect,
    { colNum, rowNum, colSpace, rowSpace, title, xCoordinate, yCoordinate, label }: LinearParams,
  ): DisplayJSON[][] {
    if (!source || !title || !xCoordinate || !yCoordinate || !label) return []
    const { coordinateSpace: space, coordinateLabelSpace, minFontSize, minSubTitleSize } = label
    const shorter = Math.min(area.width, area.height)
    const labelSize = Math.max(shorter * label.fontSizeScale, minFontSize)
    const titleSize = Math.max(shorter * label.subTitleScale, minSubTitleSize)
    const width = area.width * colNum + colSpace * (colNum - 1)
    const height = area.height * rowNum + rowSpace * (rowNum - 1)
    const colours = Object.fromEntries(TEXT_COLOURS.map((key) => [key, source[key]]))

    const texts: DisplayJSON[] = []
    const write = (text: string, size: number, x: number, y: number, angle = 0) =>
      texts.push({ ...colours, ...textRecord(text, size), id: newId(), x, y, angle } as DisplayJSON)

    const isAbove = xCoordinate.direction === 0
    const labelLine = isAbove ? area.y - labelSize - space : area.y + height + space
    xCoordinate.label.forEach((value, i) => {
      const middle = area.x + area.width / 2 + i * (area.width + colSpace)
      write(`${value}`, labelSize, middle - textWidth(`${value}`, labelSize) / 2, labelLine)
    })
    const titleLine = isAbove ? labelLine - space - titleSize : labelLine + labelSize + space
    write(xCoordinate.title, titleSize, area.x + width / 2 - textWidth(xCoordinate.title, titleSize) / 2, titleLine)

    const isLeft = yCoordinate.direction === 0
    let widest = 0
    yCoordinate.label.forEach((value, i) => {
      const length = textWidth(`${value}`, labelSize)
      widest = Math.max(widest, length)
      const y = area.y + area.height / 2 - labelSize / 2 + i * (area.height + rowSpace)
      write(`${value}`, labelSize, isLeft ? area.x - length - space : area.x + width + space, y)
    })
    write(
      yCoordinate.title,
      titleSize,
      isLeft
        ? area.x - space - titleSize - widest - coordinateLabelSpace
        : area.x + width + space + widest + coordinateLabelSpace,
      area.y + height / 2 + textWidth(yCoordinate.title, titleSize) / 2,
      270,
    )

    const overallLine = isAbove ? labelLine - titleSize - space : area.y - space - titleSize
    write(title, titleSize, area.x + width / 2 - textWidth(title, titleSize) / 2, overallLine)
    this.descriptionResult.push(...texts.map(({ id }) => id))
    return texts.map((text) => [text])
  }
}

const textRecord = (text: string, size: number): DisplayAttributes => ({
  type: DISPLAY_TYPE.TEXT,
  text,
  style: { fontFamily: FONT_FAMILY, fontSize: mmToPT(size) } as DisplayJSON['style'],
})

/** The width of a text in millimetres. */
function textWidth(text: string, size: number): number {
  const { width, fontScale } = measureTextJSON(textRecord(text, size))
  return width * fontScale
}
