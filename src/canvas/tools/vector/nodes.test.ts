/*
 * Checks the node editing functions through path strings: a path is read into contours, an edit is
 * applied, and the result is compared as a string or node by node. Node ids are new on each read,
 * so the tests pick ids by their order in the contours. Splitting is checked by geometry instead,
 * because one curve and its two halves have different strings. The handle tests chain edits, each
 * working on the contours that the one before returned.
 */
import { expect, test } from 'vitest'
import { createMatrix, getPathStringBounds, PathData, translation } from '@/geometry'
import {
  changeKind,
  cutSegment,
  joinOverlaps,
  moveHandle,
  moveNodes,
  readContours,
  removeHandle,
  removeNodes,
  splitSegment,
  toPath,
  type Contours,
} from './nodes'
import { controlPolygon, nearestOnCurve } from './segments'

const read = (d: string, matrix = createMatrix()) => readContours(new PathData().addString(d), matrix)
const write = (contours: Contours) => toPath(contours).toString({ ptSeparator: ' ' })
const SQUARE = 'M0 0L10 0L10 10L0 10L0 0Z'

/**
 * The ids come in drawing order across all contours, so a case picks its node by position.
 */
type Edit = (contours: Contours, ids: string[]) => Contours

// Segments are named by the node they arrive at. The first id of the square therefore means its
// closing side, from 0,10 to 0,0, and the split node at 0,5 becomes the new start. Ends close
// within 3 on each axis whatever the reach, so 2,2 meets 0,0 even with reach 1. Neighbours go by
// the reach: nodes 4 apart merge at 5 but not at 3. When an end moves from 1,1 to 0,0, its handle
// goes along from 2,3 to 1,2.
test.each<[what: string, path: string, edit: Edit, result: string]>([
  ['a dot beside a line stays', 'M0 0L10 0M5 5L5 5Z', (c) => c, 'M0 0L10 0M5 5L5 5Z'],
  ['a corner moves', SQUARE, (c, [, , id]) => moveNodes(c, [id], { x: 5, y: 5 }), 'M0 0L10 0L15 15L0 10L0 0Z'],
  ['a corner goes', SQUARE, (c, [id]) => removeNodes(c, [id]), 'M10 0L10 10L0 10L10 0Z'],
  ['all corners but one go', SQUARE, (c, ids) => removeNodes(c, ids.slice(1)), ''],
  ['a side is split', SQUARE, (c, [id]) => splitSegment(c, id, 0.5).contours, 'M0 5L0 0L10 0L10 10L0 10L0 5Z'],
  ['a side of a closed contour is cut', SQUARE, (c, [, id]) => cutSegment(c, id), 'M10 0L10 10L0 10L0 0'],
  ['an open line is cut', 'M0 0L1 0L2 0L3 0', (c, [, , id]) => cutSegment(c, id), 'M0 0L1 0M2 0L3 0'],
  ['a free end is cut off', 'M0 0L1 0L2 0', (c, [, id]) => cutSegment(c, id), 'M1 0L2 0'],
  ['a single line is cut away', 'M0 0L1 0', (c, [, id]) => cutSegment(c, id), ''],
  ['ends that meet close the line', 'M0 0L10 0L10 10L2 2', (c, [id]) => joinOverlaps(c, id, 1), 'M0 0L10 0L10 10L0 0Z'],
  ['two ends have nothing to enclose', 'M0 0L2 2', (c, [id]) => joinOverlaps(c, id, 1), 'M0 0L2 2'],
  ['a node swallows its neighbour', 'M0 0L10 0L10 4L20 4', (c, [, id]) => joinOverlaps(c, id, 5), 'M0 0L10 0L20 4'],
  ['farther neighbours stay', 'M0 0L10 0L10 4L20 4', (c, [, id]) => joinOverlaps(c, id, 3), 'M0 0L10 0L10 4L20 4'],
  [
    'a curve keeps its end when the contour closes',
    'M0 0L10 0L10 10C10 8 2 3 1 1',
    (c, [id]) => joinOverlaps(c, id, 0),
    'M0 0L10 0L10 10C10 8 1 2 0 0Z',
  ],
  [
    'an even corner gets even handles',
    'M0 0L10 10L20 0',
    (c, [, id]) => changeKind(c, [id], 'MIRROR_ANGLE_AND_LENGTH'),
    'M0 0Q-10 10 10 10Q30 10 20 0',
  ],
])('%s', (_, path, edit, result) => {
  const contours = read(path)
  // A closed contour doesn't repeat its first node, so the square gives four ids, not five.
  const ids = contours.flatMap(({ nodes }) => nodes.map(({ id }) => id))
  expect(write(edit(contours, ids))).toBe(result)
})

test('a path is edited where it lies', () => {
  expect(write(read(SQUARE, translation(5, 1)))).toBe('M5 1L15 1L15 11L5 11L5 1Z')
})

test.each(['M0 0C0 20 30 20 30 0', 'M0 0Q15 30 30 0'])('splitting %s changes nothing that is seen', (path) => {
  const contours = read(path)
  const [from, to] = contours[0].nodes
  const place = nearestOnCurve(controlPolygon(from, to), { x: 7, y: 20 }, 10)!
  const { contours: split, id } = splitSegment(contours, to.id, place.t)
  const added = split[0].nodes[1]
  expect(added.id).toEqual(id)
  expect(added.position).toEqual(place.at)
  const [old, now] = [contours, split].map((each) => getPathStringBounds(toPath(each), { isTight: true }))
  expect(now.height).toBeCloseTo(old.height, 6)
  // One probe lies beside each half; the point it finds there must also lie on the undivided
  // curve.
  for (const part of [0, 1]) {
    const polygon = controlPolygon(split[0].nodes[part], split[0].nodes[part + 1])
    const middle = nearestOnCurve(polygon, { x: part ? 22 : 3, y: 12 })!.at
    expect(nearestOnCurve(controlPolygon(from, to), middle)!.distance).toBeLessThan(1e-6)
  }
})

test('the other handle follows as the kind of the node demands, and one alone follows none', () => {
  const [contour] = read('M0 0C0 5 5 10 10 10C15 10 20 5 20 0')
  const { id } = contour.nodes[1]
  // Pulls the outgoing handle straight away from the node at 10,10 and returns where the incoming
  // one ends up.
  const pull = (contours: Contours) => moveHandle(contours, id, 1, { x: 10, y: 20 })[0].nodes[1].controlPoints![0]
  expect(pull([contour])).toEqual({ x: 10, y: 0 })
  const ofKind = (cpType: 'MIRROR_ANGLE' | 'NO_MIRRORING') =>
    pull([{ ...contour, nodes: contour.nodes.map((node) => ({ ...node, cpType })) }])
  // The angle is mirrored but the length of 5 stays, hence 10,5; full mirroring above gives 10,0.
  expect(ofKind('MIRROR_ANGLE')).toEqual({ x: 10, y: 5 })
  expect(ofKind('NO_MIRRORING')).toEqual({ x: 5, y: 10 })
  const single = removeHandle([contour], id, 0)
  expect(single[0].nodes[1]).toMatchObject({ cpType: 'NO_MIRRORING', controlPoints: [undefined, { x: 15, y: 10 }] })
  // A missing handle must not come back when the remaining one is moved.
  expect(pull(single)).toBeUndefined()
  expect(removeHandle(single, id, 1)[0].nodes[1].cpType).toBe('STRAIGHT')
})
