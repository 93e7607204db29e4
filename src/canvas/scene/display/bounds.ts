import type { Container } from 'pixi.js'
import {
  addBoundsToBounds,
  addPointToBounds,
  boundsContainPoint,
  boundsCorners,
  chainMatrices,
  convertBounds,
  createMatrix,
  emptyBounds,
  getMatrixRelativeTo,
  invertMatrix,
  isTilted,
  mapPoint,
  matrixOfTransform,
  rectCorners,
  type Bounds,
  type Matrix2D,
  type Point,
  type Rect,
} from '@/geometry'
import { sceneChildren, worldMatrix } from '../../renderer'
import type { Display } from './display'
import { GraphicsDisplay } from './graphics'

/** A display whose frame is not simply its local bounds, such as a masked bitmap. */
type FramedDisplay = Container & { getTransformerBounds?(): { localBounds: Rect; transform: Matrix2D } }

/** The corners of a display's frame on the screen, in the order of the display's own corners. */
export function getDisplayCorners(display: FramedDisplay): Point[] {
  const frame = display.getTransformerBounds?.()
  return frame
    ? rectCorners(frame.localBounds, frame.transform)
    : boundsCorners(display.getLocalBounds(), worldMatrix(display))
}

/** Parts that make up a display's frame: a text is measured by its glyphs, of which a blank has no size. */
function getMeasuredParts(display: FramedDisplay): Container[] {
  const parts = display.getTransformerBounds ? [] : sceneChildren(display)
  if (parts.length === 0) return [display]
  return parts.filter((part) => {
    const { width, height } = part.getLocalBounds()
    return width > 0 || height > 0
  })
}

/** The box around displays on the screen, which a matrix may turn first. Around tilted ones it is as small as can be. */
export function measureDisplays(displays: Iterable<FramedDisplay>, turn = createMatrix()): Bounds {
  const bounds = emptyBounds()
  const frames = [...displays].flatMap((display) => {
    if (display.destroyed) return []
    const isTurned = isTilted(chainMatrices(worldMatrix(display), turn))
    return getMeasuredParts(display).map((part) => {
      const corners = getDisplayCorners(part).map(({ x, y }) => mapPoint(turn, x, y))
      return { part, corners, isTurned }
    })
  })
  // The middle of its frame always lies between the sides of a shape.
  for (const { corners } of frames)
    addPointToBounds(bounds, (corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2)
  for (const { part, corners, isTurned } of frames) {
    // Most shapes lie amid the others: to measure each would take its time.
    if (corners.every((corner) => boundsContainPoint(bounds, corner, 0))) continue
    if (isTurned && part instanceof GraphicsDisplay)
      addBoundsToBounds(bounds, part.getVisibleBounds(chainMatrices(worldMatrix(part), turn)))
    else for (const { x, y } of corners) addPointToBounds(bounds, x, y)
  }
  return bounds
}

/** The upright box around displays, in the container's space or on the screen. */
export function getDisplaysBoundsIn(displays: Iterable<FramedDisplay>, container?: Container): Bounds {
  const bounds = measureDisplays(displays)
  return container ? convertBounds(container, bounds) : bounds
}

export const getDisplayBounds = (display: FramedDisplay, container?: Container): Bounds =>
  getDisplaysBoundsIn([display], container)

/** Moves a display so that the corner of its local bounds lies at a point of the container, where it is or will be. */
export function moveDisplayTo(display: Display, point: Point, container: Container): void {
  const { parent, position } = display
  const { x, y } = display.getLocalBounds()
  const from = mapPoint(matrixOfTransform(display), x, y)
  const to = parent ? mapPoint(invertMatrix(getMatrixRelativeTo(parent, container)), point.x, point.y) : point
  position.set(position.x + to.x - from.x, position.y + to.y - from.y)
}
