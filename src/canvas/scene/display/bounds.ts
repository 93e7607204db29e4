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
  isEmptyBounds,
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

type FramedDisplay = Container & {
  /** For a display whose frame is not simply its local bounds, such as a masked bitmap. */
  getTransformerBounds?(): { localBounds: Rect; transform: Matrix2D }
  getVisibleBounds?(matrix: Matrix2D): Bounds
}

/**
 * The corners of a display's frame on the screen, which a matrix may turn, in the order of the display's own corners.
 */
export function getDisplayCorners(display: FramedDisplay, turn = createMatrix()): Point[] {
  const frame = display.getTransformerBounds?.()
  return frame
    ? rectCorners(frame.localBounds, chainMatrices(frame.transform, turn))
    : boundsCorners(display.getLocalBounds(), chainMatrices(worldMatrix(display), turn))
}

/** Parts that make up a display's frame: a text is measured by its glyphs, of which a blank has no size. */
function getMeasuredParts(display: FramedDisplay): FramedDisplay[] {
  const parts = display.getTransformerBounds ? [] : sceneChildren(display)
  if (parts.length === 0) return [display]
  return parts.filter((part) => {
    const { width, height } = part.getLocalBounds()
    return width > 0 || height > 0
  })
}

const isSlanted = (from: Point, to: Point): boolean => from.x !== to.x && from.y !== to.y

/** The box around displays on the screen, which a matrix may turn first. Around tilted ones it is as small as can be. */
export function measureDisplays(displays: Iterable<FramedDisplay>, turn = createMatrix()): Bounds {
  const bounds = emptyBounds()
  const tilted: { part: FramedDisplay; corners: Point[] }[] = []
  for (const display of displays) {
    if (display.destroyed) continue
    for (const part of getMeasuredParts(display)) {
      const corners = getDisplayCorners(part, turn)
      const [first, second, third] = corners
      if (isSlanted(first, second) || isSlanted(second, third)) {
        tilted.push({ part, corners })
        // The middle of its frame always lies between the sides of a shape.
        addPointToBounds(bounds, (first.x + third.x) / 2, (first.y + third.y) / 2)
      } else for (const { x, y } of corners) addPointToBounds(bounds, x, y)
    }
  }
  for (const { part, corners } of tilted) {
    // Most shapes lie amid the others: to measure each would take its time.
    if (corners.every((corner) => boundsContainPoint(bounds, corner, 0))) continue
    const visible = part.getVisibleBounds?.(chainMatrices(worldMatrix(part), turn))
    // A picture whose mask lies beside it shows nothing.
    if (visible && !isEmptyBounds(visible)) addBoundsToBounds(bounds, visible)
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
