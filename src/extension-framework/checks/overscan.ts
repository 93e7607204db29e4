import { PROCESSING_TYPE, SCAN_ORDER } from '@/common/enums'
import type { Machine } from '../machine/machine'
import type { Job } from '../job/job'
import { defaultJobParams } from '../job/values'
import type { Check } from './checks'

const FILL_TYPES: string[] = [PROCESSING_TYPE.FILL_VECTOR_ENGRAVING, PROCESSING_TYPE.BITMAP_ENGRAVING]

/** Whether something engraved lies nearer to an edge than the head needs to get up to speed. */
export function isNearEdge({ model, info }: Machine, job: Job): boolean {
  const { processDirection, accel } = { ...defaultJobParams(), ...model.job.params?.(job, info) }
  const isVertical = processDirection.direct === SCAN_ORDER.TOP_TO_BOTTOM
  return job.elements.some(({ params, items }) => {
    const { processingType, speed = 0 } = params
    if (!FILL_TYPES.includes(processingType)) return false
    const distance = speed ** 2 / 2 / accel
    return items.some(({ x, y, width, height }) =>
      isVertical
        ? y < distance || model.bed.height - y - height < distance
        : x < distance || model.bed.width - x - width < distance,
    )
  })
}

/** Asks before the head may hit the end of its way. */
export const overscan: Check = {
  name: 'overScan',
  async refuses(machine, { job, signal }) {
    if (!job || !isNearEdge(machine, job)) return false
    const content = 'device.process.edge_collision_prompt'
    const question = { content, yes: 'device.process.edge_collision_prompt_confirm', no: 'device.common.cancel' }
    return (await machine.app.ask(question, signal)) !== 'yes'
  },
}
