/*
 * Finds the displays that a selection band touches. Normally each display is reduced to a closed
 * polygon in the container's space and tested against the band. In precise mode, vector displays
 * first pass two cheap tests on their local box, and only those still undecided have their
 * contours flattened and tested.
 */
import { Circle, Polygon, Rectangle, type Container } from 'pixi.js'
import {
  addFlatPointsToBounds,
  emptyBounds,
  flattenPoints,
  getMatrixRelativeTo,
  invertMatrix,
  mapFlatPoints,
  pointInPolygon,
  polylineMeetsRect,
  rectCorners,
  rectsIntersect,
  type Matrix2D,
  type Point,
  type Rect,
} from '@/geometry'
import { worldMatrix } from '../../renderer'
import { getDisplayCorners } from '../display/bounds'
import type { Display } from '../display/display'
import { GraphicsDisplay } from '../display/graphics'
import { DISPLAY_TYPE } from '../display/types'

/** The displays caught by a rubber band between two points of the container, in the order given. */
export function selectDisplaysInArea<T extends Display>(
  start: Point,
  end: Point,
  displays: readonly T[],
  container: Container,
  /** Vector displays are caught by their outline, not by their box. */
  isPrecise = false,
): T[] {
  // Drags to the left or upwards also give a width and height that are not negative: from 50 to 20
  // is x 20, width 30.
  const band: Rect = {
    x: Math.min(start.x, end.x),
    y: Math.min(start.y, end.y),
    width: Math.abs(end.x - start.x),
    height: Math.abs(end.y - start.y),
  }
  const toContainer = invertMatrix(worldMatrix(container))
  return displays.filter((display) =>
    isPrecise && display instanceof GraphicsDisplay
      ? isOutlineCaught(display, band, container)
      : meetsBand(roughOutline(display, container, toContainer), band),
  )
}

const meetsBand = (flat: ArrayLike<number>, { x, y, width, height }: Rect): boolean =>
  polylineMeetsRect(flat, x, y, x + width, y + height)

function isOutlineCaught(display: GraphicsDisplay, band: Rect, container: Container): boolean {
  const toBand = getMatrixRelativeTo(display, container)
  const box = display.getLocalBounds().rectangle
  // First in the display's own space, where its box is tight; curves are flattened for the last doubts only.
  const seenBand = rectCorners(band, invertMatrix(toBand))
  // A turned display sees the band as a slanted quadrilateral. The upright box around it may let
  // through too much, but it drops nothing that the band touches.
  const seen = addFlatPointsToBounds(emptyBounds(), flattenPoints(seenBand))
  const { x, y, width, height } = box
  const seenWidth = seen.maxX - seen.minX
  const seenHeight = seen.maxY - seen.minY
  if (!rectsIntersect(x, y, width, height, seen.minX, seen.minY, seenWidth, seenHeight)) return false
  // The band is convex, so with all four corners of the box inside, the whole display is inside
  // and no curve needs flattening.
  if (rectCorners(box).every((corner) => pointInPolygon(corner, seenBand))) return true
  const scale = container.scale.x / 10
  for (const contour of display.toPathData().iterateContoursAsPathData()) {
    const points = contour.getPoints({ scale })
    if (meetsBand(mapFlatPoints(toBand, points, points), band)) return true
  }
  // Without a contour that meets the band, a display is not caught, even if its box overlaps the
  // band.
  return false
}

/** A closed polygon that stands for the display, in the container's space. */
function roughOutline(display: Display, container: Container, toContainer: Matrix2D): number[] {
  const { type, hitArea } = display
  const corners = hitAreaCorners(hitArea)
  let flat: number[]
  // A hit area comes first, whatever the kind of display, and stands for it here.
  if (corners) flat = mapFlatPoints(getMatrixRelativeTo(display, container), corners, corners)
  else if (display instanceof GraphicsDisplay && (type === DISPLAY_TYPE.PEN || type === DISPLAY_TYPE.LINE)) {
    // Without points the outline stays empty.
    flat = flattenPoints(display.getRealPoints(container)[0] ?? [])
  } else {
    // These corners are in world space, so they go through the inverse of the container's matrix,
    // in place.
    flat = flattenPoints(getDisplayCorners(display))
    mapFlatPoints(toContainer, flat, flat)
  }
  // Repeats the first point to close the polygon: four corners become five points, ten numbers.
  flat.push(...flat.slice(0, 2))
  return flat
}

function hitAreaCorners(hitArea: Container['hitArea']): number[] | undefined {
  // A copy, because the caller maps the points in place and would otherwise move the display's own
  // hit area.
  if (hitArea instanceof Polygon) return hitArea.points.slice()
  if (hitArea instanceof Rectangle) return flattenPoints(rectCorners(hitArea))
  // A circle is represented by the square around it, so the band can also catch it at the corners.
  if (hitArea instanceof Circle) return flattenPoints(rectCorners(hitArea.getBounds()))
  return undefined
}
