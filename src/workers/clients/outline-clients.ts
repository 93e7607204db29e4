import svgpath from 'svgpath'
import type { Point } from '@/geometry/points'
import { pointsToPathString } from '@/geometry/path/path-string'
import type { OutlinedDisplay } from '../algorithms/display-path'
import type { OffsetOptions } from '../algorithms/offset-polygons'
import { IDLE_TIME, WorkerBasic } from '../framework/worker-basic'

/** Polygon clipping and offsetting. */
export class ClipperHelper extends WorkerBasic {
  constructor() {
    super(() => new Worker(new URL('../scripts/clipper-worker.ts', import.meta.url), { type: 'module' }), IDLE_TIME)
  }

  /** `pointsList` holds the contours of each shape; the answer is path text, empty when nothing remains. */
  boolCalculate(data: { type: string; info: { pointsList: Point[][][] } }): Promise<string> {
    return this.request({ type: 'boolCalculate', data })
  }

  scaleOffsetPoints(data: { pointsList: Point[][]; options: OffsetOptions }): Promise<Point[][]> {
    return this.request({ type: 'scaleOffsetPoints', data })
  }

  area(data: { points: Point[] }): Promise<number> {
    return this.request({ type: 'area', data })
  }
}

export interface BitmapOutlineData {
  /** A picture of the selected bitmaps; its canvas has more pixels than it has units. */
  bitmapShot: { width: number; height: number; canvas: { width: number; height: number } }
  displaysBounds: Point
  bitmapScale: number
  /** The traced outline, for offset 0. */
  potracePath?: string
  /** The traced and grown outline in hundredths of a pixel. */
  extendPoints?: Point[][]
}

export interface VectorOutlineData {
  vectorDisplays?: OutlinedDisplay[]
  closePathPointsList?: Point[][]
  openPathPointsList?: Point[][]
  /** The grown open lines in hundredths of a unit. */
  shapeExtendPoints?: Point[][]
}

export interface OutlineData {
  bitmapData?: BitmapOutlineData
  vectorData?: VectorOutlineData
}

const isPath = (d: string) => d !== '' && d !== 'M0,0'
const contoursPath = (contours: Point[][], scale: number | Point = 1, offset: Point = { x: 0, y: 0 }) =>
  pointsToPathString(contours, { scale, offsetX: offset.x, offsetY: offset.y, digits: Infinity })

/** The contour around a selection. */
export class OutlineHelper extends WorkerBasic {
  constructor() {
    super(() => new Worker(new URL('../scripts/outline-worker.ts', import.meta.url), { type: 'module' }), IDLE_TIME)
  }

  async genOutline(
    offset = 2,
    { addBitmapInner = true }: { addBitmapInner?: boolean } = {},
    { bitmapData, vectorData }: OutlineData,
  ): Promise<string> {
    const halves = [
      bitmapData && (await this.getBitmapOutLineSvg(bitmapData, offset, addBitmapInner)),
      vectorData && (await this.getVectorOutLineSvg(vectorData, offset)),
    ].filter((path): path is string => !!path && isPath(path))
    return halves.length > 1 ? this.unite(halves) : (halves[0] ?? '')
  }

  async getBitmapOutLineSvg(data: BitmapOutlineData, offset: number, addBitmapInner: boolean): Promise<string> {
    const { bitmapShot, displaysBounds, bitmapScale, potracePath = '', extendPoints = [] } = data
    const scale = {
      x: (100 * bitmapShot.canvas.width) / bitmapShot.width,
      y: (100 * bitmapShot.canvas.height) / bitmapShot.height,
    }
    const path = offset
      ? contoursPath(extendPoints, scale, displaysBounds)
      : svgpath(potracePath)
          .scale(1 / bitmapScale)
          .translate(displaysBounds.x, displaysBounds.y)
          .toString()
    if (addBitmapInner || !isPath(path)) return path
    return this.request({ type: 'getRemoveSmallAreaSvg', data: { svg: path } })
  }

  async getVectorOutLineSvg(data: VectorOutlineData, offset: number): Promise<string> {
    const { vectorDisplays = [], closePathPointsList = [], openPathPointsList = [], shapeExtendPoints = [] } = data
    if (!offset) return this.request({ type: 'genVectorZeroOffsetPath', data: { vectorDisplays } })
    const parts: string[] = []
    const open = contoursPath(shapeExtendPoints, 100)
    if (openPathPointsList.length && isPath(open))
      parts.push(await this.request({ type: 'getRemoveSmallAreaSvg', data: { svg: open, offset } }))
    const closed = contoursPath(closePathPointsList)
    if (closePathPointsList.length && isPath(closed))
      parts.push(await this.request({ type: 'genVectorCloseSvg', data: { svg: closed, offset } }))
    return parts.length > 1 ? this.unite(parts) : (parts[0] ?? '')
  }

  /** The path of a drawing, its shapes grown by the offset; empty when nothing is left. */
  svgPathDilate(svg: string, offset: number): Promise<string> {
    return this.request({ type: 'dilateDocument', data: { svg, offset } })
  }

  cancelGeneral(): void {
    this.destroy()
  }

  private unite(svgList: string[]): Promise<string> {
    return this.request({ type: 'getUniteResult', data: { svgList } })
  }
}
