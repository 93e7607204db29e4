/*
 * Works out how far each selected node must move to line up, and returns the contours moved by
 * that. The nodes are passed to the general alignment of elements as boxes without a size, and the
 * places it answers are turned into offsets for moveNodes.
 */
import type { Rect } from '@/geometry'
import { calcAlignOffsets, type AlignType } from '../../scene/pick/align-offsets'
import { moveNodes, type Contours } from './nodes'
import { selectedNodes, type VectorState } from './vector-state'

/** Lines nodes up with each other, or one alone with the work area. */
export function alignNodes({ contours, selected }: VectorState, alignType: AlignType, workArea: Rect): Contours {
  const nodes = selectedNodes({ contours, selected }).map(({ id, position }) => ({ id, groupTag: '', ...position }))
  const targets = calcAlignOffsets(nodes, {
    alignType,
    cusCalcGroupBounds: (item) => {
      const { x, y } = [item].flat()[0]
      return { x, y, width: 0, height: 0 }
    },
    targetBounds: nodes.length === 1 ? workArea : undefined,
  })
  return moveNodes(contours, selected, ({ id, position: { x, y } }) => {
    // A node without a target on an axis keeps its place there, as the offset is 0. From x = 30 to
    // a target of 50 it is 20.
    const { worldTargetX = x, worldTargetY = y } = targets.get(id) ?? {}
    return { x: worldTargetX - x, y: worldTargetY - y }
  })
}
