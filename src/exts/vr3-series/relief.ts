import { PROCESSING_TYPE, toFixedNumber } from '@lathmere/common'
import type { ElementParams } from '@lathmere/framework'

/** Moves the head up, or down; the way there must not change the speed of what follows. */
const raise = (distance: number, jumpFeed: number) =>
  ['G102', 'G91', `G0Z${distance}F600`, 'G90', 'G103', `G0F${jumpFeed}`].join('\n') + '\n'

/** A relief is burnt away layer by layer, each scanned in another direction. The head follows the surface down. */
export function reliefLayers(element: ElementParams, layer_id: number, jumpFeed: number): ElementParams[] | undefined {
  const { id, head, processingType, processDirection } = element
  const { sliceNumber: count, processAngle, zAxisMove, zLayers, zDecline } = element
  if (processingType !== PROCESSING_TYPE.RELIEF) return undefined
  let depth = 0
  return Array.from({ length: count }, (_, before) => {
    const layer = before + 1
    const sinks = zAxisMove && before > 0 && before % zLayers === 0
    if (sinks) depth += zDecline
    return {
      ...element,
      ...{ id: `${id}-${layer}`, filename: `${id}-${layer}.png`, layer_id, merge_id: layer },
      processDirection: { ...processDirection, angle: (layer * processAngle) % 360 },
      head: head + (sinks ? raise(-zDecline, jumpFeed) : ''),
      tail: layer === count ? raise(toFixedNumber(depth, 3), jumpFeed) : '',
    }
  })
}
