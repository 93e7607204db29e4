import type { Rect } from '@/geometry'
import { calcAlignOffsets, type AlignType } from '../../scene/pick/align-offsets'
import { findNode, moveNodes, type Contours } from './nodes'
import type { VectorState } from './vector-state'

/** Lines nodes up with each other, or one alone with the work area. */
export function alignNodes({ contours, selected }: VectorState, alignType: AlignType, workArea: Rect): Contours {
  const nodes = selected.map((id) => ({ id, groupTag: '', ...findNode(contours, id)!.node.position }))
  const targets = calcAlignOffsets(nodes, {
    alignType,
    cusCalcGroupBounds: (item) => {
      const { x, y } = [item].flat()[0]
      return { x, y, width: 0, height: 0 }
    },
    targetBounds: nodes.length === 1 ? workArea : undefined,
  })
  return nodes.reduce((all: Contours, { id, x, y }) => {
    const { worldTargetX = x, worldTargetY = y } = targets.get(id) ?? {}
    return worldTargetX === x && worldTargetY === y
      ? all
      : moveNodes(all, [id], { x: worldTargetX - x, y: worldTargetY - y })
  }, contours)
}
