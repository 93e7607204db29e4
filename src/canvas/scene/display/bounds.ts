import type { Container } from 'pixi.js'
import {
  addPointToBounds,
  boundsCorners,
  convertBounds,
  emptyBounds,
  getMatrixRelativeTo,
  invertMatrix,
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
export function getMeasuredParts(display: FramedDisplay): Container[] {
  if (display.destroyed) return []
  const parts = display.getTransformerBounds ? [] : sceneChildren(display)
  if (parts.length === 0) return [display]
  return parts.filter((part) => {
    const { width, height } = part.getLocalBounds()
    return width > 0 || height > 0
  })
}

/** The upright box around displays, in the container's space or on the screen. */
export function getDisplaysBoundsIn(displays: Iterable<FramedDisplay>, container?: Container): Bounds {
  const bounds = emptyBounds()
  for (const display of displays) {
    for (const part of getMeasuredParts(display)) {
      for (const { x, y } of getDisplayCorners(part)) addPointToBounds(bounds, x, y)
    }
  }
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
