import { pointDistance, type Point } from '@/geometry'
import { placeIn, type Contours, type NodePlace, type PathNode, type Slot } from './nodes'
import { controlPolygon, nearestOnCurve, type CurvePlace } from './segments'

/** Result of one step of editing. */
export interface VectorState {
  readonly contours: Contours
  /** Ids of nodes. */
  readonly selected: readonly string[]
  /** The handle of the one selected node that alone is selected. */
  readonly slot?: Slot
  /** Whether the pen adds nodes; otherwise those that exist are edited. */
  readonly isDrawing: boolean
}

interface Handle {
  id: string
  slot: Slot
  at: Point
  anchor: Point
}

/** Part of a path that a pointer meets. A segment is named by the node at which it arrives. */
export type Hit =
  | { kind: 'node'; id: string }
  | { kind: 'handle'; id: string; slot: Slot }
  | ({ kind: 'segment'; id: string } & CurvePlace)

/** Selected nodes show their handles, and their neighbours the ones that bend the same segments. */
export function shownHandles({ contours, selected }: VectorState): Handle[] {
  const isSelected = new Set(selected)
  const handles: Handle[] = []
  const add = ({ node: { id, controlPoints, position: anchor } }: NodePlace, slot: Slot) => {
    const at = controlPoints?.[slot]
    // A handle that lies on its node bends nothing and would hide it.
    if (at && pointDistance(at, anchor) > 0) handles.push({ id, slot, at, anchor })
  }
  if (!selected.length) return handles
  for (const contour of contours)
    for (let i = 0; i < contour.nodes.length; i++) {
      const place = placeIn(contour, i)
      const { node, prev, next } = place
      if (isSelected.has(node.id) || (prev && isSelected.has(prev.id))) add(place, 0)
      if (isSelected.has(node.id) || (next && isSelected.has(next.id))) add(place, 1)
    }
  return handles
}

/** The nearest node or handle; only where there is none, the nearest segment. */
export function findHit(state: VectorState, point: Point, pointReach: number, lineReach: number): Hit | undefined {
  let hit: Hit | undefined
  let smallest = pointReach
  const meet = (at: Point, found: Hit) => {
    const distance = pointDistance(at, point)
    if (distance > smallest) return
    smallest = distance
    hit = found
  }
  for (const { id, slot, at } of shownHandles(state)) meet(at, { kind: 'handle', id, slot })
  for (const { nodes } of state.contours) for (const { id, position } of nodes) meet(position, { kind: 'node', id })
  return hit ?? findSegment(state.contours, point, lineReach)
}

function findSegment(contours: Contours, point: Point, reach: number): Hit | undefined {
  let hit: Hit | undefined
  let smallest = reach
  for (const contour of contours)
    for (let i = 0; i < contour.nodes.length; i++) {
      const { node, prev } = placeIn(contour, i)
      const place = prev && nearestOnCurve(controlPolygon(prev, node), point, smallest)
      if (!place) continue
      smallest = place.distance
      hit = { kind: 'segment', id: node.id, ...place }
    }
  return hit
}

export function selectedNodes({ contours, selected }: Pick<VectorState, 'contours' | 'selected'>): PathNode[] {
  const isSelected = new Set(selected)
  return contours.flatMap(({ nodes }) => nodes.filter(({ id }) => isSelected.has(id)))
}

/** The one node that is selected. */
export const loneNode = ({ selected, slot }: VectorState): string | undefined =>
  selected.length === 1 && slot === undefined ? selected[0] : undefined
