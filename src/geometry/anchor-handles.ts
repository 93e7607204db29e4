import { addPoints, pointDistance, scalePoint, subtractPoints, unitVector, type Point } from './points'

/** The incoming and the outgoing handle of an anchor. */
interface HandlePair {
  cp1: Point
  cp2: Point
}

// Handles lie along the chord of the neighbours; without a slanting chord they get a fixed length.
function handlesAlongChord(
  prev: Point | null | undefined,
  anchor: Point,
  next: Point | null | undefined,
  incoming: number,
): HandlePair {
  const from = prev ?? next
  const to = next ?? prev
  let chord: Point
  if (!from || !to || from.x === to.x) chord = { x: 0, y: 80 }
  else if (from.y === to.y) chord = { x: 80, y: 0 }
  else chord = subtractPoints(to, from)
  return {
    cp1: subtractPoints(anchor, scalePoint(chord, incoming)),
    cp2: addPoints(anchor, scalePoint(chord, 1 / 4)),
  }
}

export const symmetricControlPoints = (
  prev: Point | null | undefined,
  anchor: Point,
  next: Point | null | undefined,
): HandlePair => handlesAlongChord(prev, anchor, next, 1 / 4)

export const asymmetricControlPoints = (
  prev: Point | null | undefined,
  anchor: Point,
  next: Point | null | undefined,
): HandlePair => handlesAlongChord(prev, anchor, next, 1 / 2)

/** The other handle turns to the far side of the anchor and keeps its length. */
export function mirrorAngleControlPoint(moved: Point, other: Point, anchor: Point): Point {
  const direction = unitVector(subtractPoints(moved, anchor))
  // A handle on its anchor points nowhere.
  if (direction.x === 0 && direction.y === 0) return { ...other }
  return subtractPoints(anchor, scalePoint(direction, pointDistance(other, anchor)))
}
