import { PROCESSING_TYPE, SCAN_ORDER, toFixedNumber } from '@lathmere/common'
import { makeProgram, type JobElement, type Job } from '@lathmere/framework'
import type { Vr3Element } from './catalogues'
import { writePicture } from './package'

/** Moves the head up, or down; the way there must not change the speed of what follows. */
const raiseHead = (distance: number, jumpFeed: number) =>
  ['G102', 'G91', `G0Z${distance}F600`, 'G90', 'G103', `G0F${jumpFeed}`].join('\n') + '\n'

type ReliefElement = JobElement &
  Pick<Vr3Element, 'sliceNumber' | 'processAngle' | 'zAxisMove' | 'zLayers' | 'zDecline'>

/** A relief is burnt away layer by layer, each scanned in another direction. The head follows the surface down. */
export function reliefLayers(element: JobElement, layer_id: number, jumpFeed: number): JobElement[] | undefined {
  const { id, head = '', processingType } = element
  const { direct = SCAN_ORDER.LEFT_TO_RIGHT } = element.processDirection ?? {}
  const { sliceNumber: count = 1, processAngle = 0, zAxisMove, zLayers = 1, zDecline = 0 }: ReliefElement = element
  if (processingType !== PROCESSING_TYPE.RELIEF) return undefined
  let depth = 0
  return Array.from({ length: count }, (_, before) => {
    const layer = before + 1
    const sinks = zAxisMove && before > 0 && before % zLayers === 0
    if (sinks) depth += zDecline
    return {
      ...element,
      id: `${id}-${layer}`,
      filename: `${id}-${layer}.png`,
      layer_id,
      merge_id: layer,
      processDirection: { direct, angle: (layer * processAngle) % 360 },
      head: head + (sinks ? raiseHead(-zDecline, jumpFeed) : ''),
      tail: layer === count ? raiseHead(toFixedNumber(depth, 3), jumpFeed) : '',
    }
  })
}

const isRelief = ({ elements }: Job) => elements.some(({ params }) => params.processingType === PROCESSING_TYPE.RELIEF)

/** Hundreds of layers lie upon each other: the user sees the design in the place of all their lines. */
export const showDesign: typeof makeProgram = async (machine, job, given, signal) => {
  const program = await makeProgram(machine, job, given, signal)
  if (!job.picture || !isRelief(job)) return program
  const preview = 'design.png'
  await writePicture(machine.host, job.picture, job.folder + preview)
  return { ...program, preview }
}
