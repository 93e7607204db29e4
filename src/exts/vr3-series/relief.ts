import { lengthText, PROCESSING_TYPE, SCAN_ORDER, toFixedNumber } from '@lathmere/common'
import { makeProgram, type About, type Check, type JobElement, type Job } from '@lathmere/framework'
import { workedThickness } from '../vr/focus'
import type { Vr3Element } from './catalogues'
import { HEAD_ON_BED } from './head'
import type { Vr3 } from './info'
import { writePicture } from './package'

/** Moves the head up, or down; the way there must not change the speed of what follows. */
const raiseHead = (distance: number, jumpFeed: number) =>
  ['G102', 'G91', `G0Z${distance}F600`, 'G90', 'G103', `G0F${jumpFeed}`].join('\n') + '\n'

type ReliefElement = JobElement &
  Pick<Vr3Element, 'sliceNumber' | 'processAngle' | 'zAxisMove' | 'zLayers' | 'zDecline'>

/** How far the head sinks in all while an element is burnt (mm). */
export function sinkingOf(element: Pick<JobElement, 'processingType'>): number {
  const { processingType, sliceNumber = 1, zAxisMove, zLayers = 1, zDecline = 0 }: Partial<ReliefElement> = element
  if (processingType !== PROCESSING_TYPE.RELIEF || !zAxisMove) return 0
  return toFixedNumber(Math.floor((sliceNumber - 1) / zLayers) * zDecline, 3)
}

/** Refuses a job for which the head would sink farther than there is room. */
function sinkingWithin(roomFor: (machine: Vr3, job: Job) => number | null | undefined): Check<Vr3> {
  function findDeep(machine: Vr3, { job }: About) {
    const room = job && roomFor(machine, job)
    return typeof room === 'number' ? job!.elements.filter(({ params }) => sinkingOf(params) > room) : []
  }
  return {
    name: 'sinking',
    refuses: (machine, about) => findDeep(machine, about).length > 0,
    explain(machine, about) {
      const depth = Math.max(...findDeep(machine, about).map(({ params }) => sinkingOf(params)))
      const values = { depth: lengthText(depth), thickness: lengthText(roomFor(machine, about.job!)!) }
      machine.app.show({ key: 'device.process.relief_too_deep', values, options: { duration: 5000 } })
    },
    findElements: (machine, about) => findDeep(machine, about).flatMap(({ items }) => items.map(({ id }) => id)),
  }
}
export const withinMaterial = sinkingWithin(workedThickness)
export const aboveBed = sinkingWithin(({ info: { z } }) => (z ? Math.max(0, z - HEAD_ON_BED) : undefined))

/** A relief is burnt away layer by layer, each scanned in another direction. The head follows the surface down. */
export function reliefLayers(element: JobElement, layer_id: number, jumpFeed: number): JobElement[] | undefined {
  const { id, head = '', processingType } = element
  const { direct = SCAN_ORDER.LEFT_TO_RIGHT } = element.processDirection ?? {}
  const { sliceNumber: count = 1, processAngle = 0, zAxisMove, zLayers = 1, zDecline = 0 }: ReliefElement = element
  if (processingType !== PROCESSING_TYPE.RELIEF) return undefined
  return Array.from({ length: count }, (_, before) => {
    const layer = before + 1
    const sinks = zAxisMove && before > 0 && before % zLayers === 0
    return {
      ...element,
      id: `${id}-${layer}`,
      filename: `${id}-${layer}.png`,
      layer_id,
      merge_id: layer,
      processDirection: { direct, angle: (layer * processAngle) % 360 },
      head: head + (sinks ? raiseHead(-zDecline, jumpFeed) : ''),
      tail: layer === count ? raiseHead(sinkingOf(element), jumpFeed) : '',
    }
  })
}

const isRelief = ({ elements }: Job) => elements.some(({ params }) => params.processingType === PROCESSING_TYPE.RELIEF)

/** Hundreds of layers lie upon each other: the user sees the design in the place of all their lines. */
export const showDesign: typeof makeProgram = async (machine, job, given, signal) => {
  const program = await makeProgram(machine, job, given, signal)
  if (!job.picture || !isRelief(job)) return program
  const preview = 'design.png'
  await writePicture(machine.app, job.picture, job.folder + preview)
  return { ...program, preview }
}
