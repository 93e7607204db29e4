import { combinePoints, getMatrixRelativeTo, PathData, pointDistance, translation, type Point } from '@/geometry'
import { documentPath } from '@/workers/algorithms/trace-document'
import type { BitmapOutlineData, OutlineData, VectorOutlineData } from '@/workers/clients/outline-clients'
import { WorkerManager } from '@/workers/framework/worker-manager'
import type { CanvasParts } from '../../core/parts'
import { getDisplaysShot } from '../../core/export/shots'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE } from '../../scene/display/types'

/** Outlines of elements, from which a line around them is computed. */
export interface OutlineSource extends OutlineData {
  /** Outlines of pictures are in pixels of their shot. */
  bitmapData?: BitmapOutlineData & { pathPointsList?: Point[][] }
}

/** Pixels a millimetre. */
const SHOT_SCALE = 5
const HALF_OPAQUE = 128
const MARGIN = 1
const JOINED = 0.05

/**
 * Reads what is outlined. At no distance curves are handed on as they are, else as points that can be moved outwards.
 */
export async function readOutlineSource(
  canvas: CanvasParts,
  displays: readonly Display[],
  distance: number,
): Promise<OutlineSource> {
  const isPicture = ({ type }: Display) => type === DISPLAY_TYPE.BITMAP
  const pictures = displays.filter(isPicture)
  const shapes = displays.filter((display) => !isPicture(display))
  return {
    bitmapData: await readPictures(canvas, pictures, distance),
    vectorData: shapes.length ? readShapes(canvas, shapes, distance) : undefined,
  }
}

async function readPictures(canvas: CanvasParts, pictures: readonly Display[], distance: number) {
  await Promise.all(pictures.map(({ loaded }) => loaded))
  const shot = getDisplaysShot(canvas, pictures, { scaleNum: SHOT_SCALE })
  if (!shot) return undefined
  const path = await traceVisible(shot.canvas)
  return {
    bitmapShot: shot,
    displaysBounds: { x: shot.x, y: shot.y },
    bitmapScale: shot.canvas.width / shot.width,
    ...(distance ? { pathPointsList: contoursOf(path) } : { potracePath: path.toString() }),
  }
}

/** Along the edge between what is seen and what is transparent. */
async function traceVisible(picture: HTMLCanvasElement): Promise<PathData> {
  // What touches the border of a bitmap is traced a little beside its place: the margin keeps it away.
  const width = picture.width + 2 * MARGIN
  const height = picture.height + 2 * MARGIN
  const { data } = picture.getContext('2d')!.getImageData(-MARGIN, -MARGIN, width, height)
  const visible = new Uint32Array(width * height)
  let count = 0
  for (let i = 0; i < visible.length; i++) if (data[4 * i + 3] >= HALF_OPAQUE) visible[count++] = i
  const bitmap = { w: width, h: height, pixels: visible.slice(0, count) }
  const traced = await WorkerManager.potraceWorker.findPath(bitmap)
  return new PathData().addString(traced.map(documentPath).join(' ')).transform(translation(-MARGIN, -MARGIN))
}

const contoursOf = (path: PathData): Point[][] => path.getContours().map(combinePoints)

function readShapes(canvas: CanvasParts, shapes: readonly Display[], distance: number): VectorOutlineData {
  const paths = shapes.map((shape) => shape.toPathData().transform(getMatrixRelativeTo(shape, canvas.viewport)))
  if (!distance) {
    const unchanged = { pivot: { x: 0, y: 0 }, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, x: 0, y: 0, angle: 0 }
    return { vectorDisplays: paths.map((path) => ({ type: DISPLAY_TYPE.PATH, dPath: path.toString(), ...unchanged })) }
  }
  const contours = paths.flatMap(contoursOf)
  const isClosed = (points: Point[]) => pointDistance(points[0], points[points.length - 1]) < JOINED
  return {
    closePathPointsList: contours.filter(isClosed),
    openPathPointsList: contours.filter((points) => !isClosed(points)),
  }
}
