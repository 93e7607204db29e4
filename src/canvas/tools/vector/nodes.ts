import { newId } from '@/common/ids'
import {
  addPoints,
  asymmetricControlPoints,
  classifyAnchor,
  mapPoint,
  mirrorAngleControlPoint,
  mirrorPoint,
  PathEditData,
  pointDistance,
  symmetricControlPoints,
  type AnchorNode,
  type AnchorPointType,
  type Matrix2D,
  type PathData,
  type Point,
} from '@/geometry'
import { controlPolygon, splitCurve } from './segments'

export interface PathNode extends AnchorNode {
  readonly id: string
}

/** A contour, which never changes: a change makes a new one, and whatever it leaves alone stays the same object. */
export interface Contour {
  readonly isClosed: boolean
  readonly nodes: readonly PathNode[]
}
export type Contours = readonly Contour[]

/** The incoming handle of a node, or the outgoing one. */
export type Slot = 0 | 1

/** Distance below which the ends of a contour are joined (mm). */
const JOIN_DISTANCE = 3

const isSame = (p: Point, q: Point) => p.x === q.x && p.y === q.y

// Paths

export function readContours(path: PathData, toWorld: Matrix2D): Contour[] {
  const map = (point: Point | null | undefined) => point && mapPoint(toWorld, point.x, point.y)
  return path.toPathEditData().contours.map((anchors) => {
    const isClosed = anchors.length > 1 && isSame(anchors[0].position, anchors[anchors.length - 1].position)
    const nodes = (isClosed ? anchors.slice(0, -1) : anchors).map(({ position, controlPoints, cpType }) => ({
      id: newId(),
      position: map(position)!,
      controlPoints: controlPoints?.map(map),
      cpType: cpType || 'STRAIGHT',
    }))
    return { isClosed, nodes }
  })
}

/** Makes a path of contours. A single node draws nothing, unless the path had such a dot from the start. */
export function toPath(contours: Contours): PathData {
  const data = new PathEditData()
  data.contours = contours
    .filter(({ isClosed, nodes }) => isClosed || nodes.length > 1)
    .map(({ isClosed, nodes }) => (isClosed ? [...nodes, nodes[0]] : [...nodes]))
  return data.toPathData()
}

// Finding

export interface NodePlace {
  contour: Contour
  index: number
  node: PathNode
  prev?: PathNode
  next?: PathNode
}

export function placeIn(contour: Contour, index: number): NodePlace {
  const { nodes, isClosed } = contour
  const { length } = nodes
  const at = (i: number): PathNode | undefined => (isClosed && length > 1 ? nodes[(i + length) % length] : nodes[i])
  return { contour, index, node: nodes[index], prev: at(index - 1), next: at(index + 1) }
}

export function findNode(contours: Contours, id: string): NodePlace | undefined {
  for (const contour of contours) {
    const index = contour.nodes.findIndex((node) => node.id === id)
    if (index >= 0) return placeIn(contour, index)
  }
  return undefined
}

/** Whether drawing can go on from a node, and to which side. */
export function openEnd({ contour, index }: NodePlace): 'start' | 'end' | undefined {
  if (contour.isClosed) return undefined
  if (index === contour.nodes.length - 1) return 'end'
  return index === 0 ? 'start' : undefined
}

// Changing

function changeNodes(contours: Contours, ids: Iterable<string>, change: (place: NodePlace) => PathNode): Contour[] {
  const wanted = new Set(ids)
  return contours.map((contour) => {
    if (!contour.nodes.some(({ id }) => wanted.has(id))) return contour
    const nodes = contour.nodes.map((node, i) => (wanted.has(node.id) ? change(placeIn(contour, i)) : node))
    return { ...contour, nodes }
  })
}

const replaceContour = (contours: Contours, old: Contour, ...next: Contour[]): Contour[] =>
  contours.flatMap((contour) => (contour === old ? next : contour))

/** Moves nodes with their handles, all the same way or each its own. */
export const moveNodes = (
  contours: Contours,
  ids: Iterable<string>,
  way: Point | ((node: PathNode) => Point),
): Contour[] =>
  changeNodes(contours, ids, ({ node }) => {
    const step = typeof way === 'function' ? way(node) : way
    const controlPoints = node.controlPoints?.map((handle) => handle && addPoints(handle, step))
    return { ...node, position: addPoints(node.position, step), controlPoints }
  })

/** Moves a handle of a node. The other one follows as the kind of the node demands. */
export const moveHandle = (contours: Contours, id: string, slot: Slot, to: Point): Contour[] =>
  changeNodes(contours, [id], ({ node }) => {
    const other = node.controlPoints?.[1 - slot]
    const followed = other && followHandle(node, to, other)
    return { ...node, controlPoints: slot === 0 ? [to, followed] : [followed, to] }
  })

function followHandle({ cpType, position }: PathNode, moved: Point, other: Point): Point {
  if (cpType === 'MIRROR_ANGLE_AND_LENGTH') return mirrorPoint(moved, position)
  return cpType === 'MIRROR_ANGLE' ? mirrorAngleControlPoint(moved, other, position) : other
}

export const changeKind = (contours: Contours, ids: Iterable<string>, cpType: AnchorPointType): Contour[] =>
  changeNodes(contours, ids, ({ node, prev, next }) => {
    const { id, position } = node
    if (cpType === 'STRAIGHT') return { id, position, cpType }
    const place = cpType === 'MIRROR_ANGLE_AND_LENGTH' ? symmetricControlPoints : asymmetricControlPoints
    const { cp1, cp2 } = place(prev?.position, position, next?.position)
    return { id, position, cpType, controlPoints: [cp1, cp2] }
  })

/** Removes nodes, and joins their neighbours. */
export function removeNodes(contours: Contours, ids: Iterable<string>): Contour[] {
  const gone = new Set(ids)
  return contours.flatMap((contour) => {
    const nodes = contour.nodes.filter(({ id }) => !gone.has(id))
    if (nodes.length === contour.nodes.length) return contour
    return nodes.length ? { nodes, isClosed: contour.isClosed && nodes.length > 1 } : []
  })
}

export const removeHandle = (contours: Contours, id: string, slot: Slot): Contour[] =>
  changeNodes(contours, [id], ({ node: { position, controlPoints } }) => {
    const other = controlPoints?.[1 - slot]
    if (!other) return { id, position, cpType: 'STRAIGHT' }
    return { id, position, cpType: 'NO_MIRRORING', controlPoints: slot === 0 ? [undefined, other] : [other, undefined] }
  })

/** Puts a node on the way that arrives at another one. What is drawn stays the same. */
export function splitSegment(contours: Contours, to: string, t: number): { contours: Contours; id: string } {
  const { contour, index, node: later, prev: earlier } = findNode(contours, to)!
  const polygon = controlPolygon(earlier!, later)
  const [before, after] = splitCurve(polygon, t)
  const id = newId()
  const added: PathNode = { id, position: after[0], cpType: 'STRAIGHT' }
  const start = { ...earlier! }
  const end = { ...later }
  if (polygon.length > 2) {
    added.controlPoints = [before[before.length - 2], after[1]]
    added.cpType = 'MIRROR_ANGLE_AND_LENGTH'
    // A curve with one handle becomes two such curves: both bend by the new node's handles.
    const isCubic = polygon.length === 4
    start.controlPoints = [start.controlPoints?.[0], isCubic ? before[1] : undefined]
    end.controlPoints = [isCubic ? after[2] : undefined, end.controlPoints?.[1]]
    for (const node of [start, end]) node.cpType = classifyAnchor(node)
  }
  const nodes = contour.nodes.map((node) => (node === earlier ? start : node === later ? end : node))
  nodes.splice(index, 0, added)
  return { contours: replaceContour(contours, contour, { ...contour, nodes }), id }
}

/** Takes the way away that arrives at a node. At a free end the end goes with it. */
export function cutSegment(contours: Contours, to: string): Contour[] {
  const { contour, index } = findNode(contours, to)!
  const before = contour.nodes.slice(0, index)
  const after = contour.nodes.slice(index)
  if (contour.isClosed) return replaceContour(contours, contour, { isClosed: false, nodes: [...after, ...before] })
  const parts = [before, after].filter(({ length }) => length > 1)
  return replaceContour(contours, contour, ...parts.map((nodes) => ({ isClosed: false, nodes })))
}

// Ends that meet

/** Closes a contour whose ends meet: they become one node. */
function mergeEnds({ nodes }: Contour, kept: 'start' | 'end'): Contour {
  const first = nodes[0]
  const last = nodes[nodes.length - 1]
  const { id, position } = kept === 'start' ? first : last
  const offsetTo = (node: PathNode, handle: Point | null | undefined) =>
    handle && { x: handle.x + position.x - node.position.x, y: handle.y + position.y - node.position.y }
  const handles = [offsetTo(last, last.controlPoints?.[0]), offsetTo(first, first.controlPoints?.[1])]
  const joined: PathNode = { id, position, ...(handles.some(Boolean) && { controlPoints: handles }) }
  joined.cpType = classifyAnchor(joined)
  const inner = nodes.slice(1, -1)
  return { isClosed: true, nodes: kept === 'start' ? [joined, ...inner] : [...inner, joined] }
}

/** A node that was put on a neighbour swallows it, and an end that was put on the other end closes the contour. */
export function joinOverlaps(contours: Contours, id: string, reach: number): Contours {
  let place = findNode(contours, id)
  if (!place) return contours
  const { contour, node } = place
  const end = openEnd(place)
  const opposite = contour.nodes[end === 'start' ? contour.nodes.length - 1 : 0]
  const dx = opposite.position.x - node.position.x
  const dy = opposite.position.y - node.position.y
  // Two nodes would close to nothing.
  const closes = end && contour.nodes.length > 2 && Math.max(Math.abs(dx), Math.abs(dy)) < JOIN_DISTANCE
  const joined = closes ? replaceContour(contours, contour, mergeEnds(contour, end)) : contours
  place = findNode(joined, id)!
  const near = [place.prev, place.next].filter(
    (other) => other && other.id !== id && pointDistance(other.position, node.position) < reach,
  )
  return near.length
    ? removeNodes(
        joined,
        near.map((other) => other!.id),
      )
    : joined
}

// Drawing

/** Adds a node to an end, or begins a contour with it. */
export function addNode(contours: Contours, node: PathNode, from?: NodePlace): Contour[] {
  const end = from && openEnd(from)
  if (!end) return [...contours, { isClosed: false, nodes: [node] }]
  const { nodes } = from.contour
  return replaceContour(contours, from.contour, {
    isClosed: false,
    nodes: end === 'end' ? [...nodes, node] : [node, ...nodes],
  })
}

export const closeContour = (contours: Contours, contour: Contour): Contour[] =>
  replaceContour(contours, contour, { ...contour, isClosed: true })

export const setHandles = (contours: Contours, id: string, slot: Slot, to: Point): Contour[] =>
  changeNodes(contours, [id], ({ node }) => {
    const mirrored = mirrorPoint(to, node.position)
    const controlPoints = slot === 0 ? [to, mirrored] : [mirrored, to]
    return { ...node, cpType: 'MIRROR_ANGLE_AND_LENGTH', controlPoints }
  })
