/*
 * Runs pixel adjustments in a worker: each request brings bands and steps, and the answer lists
 * the adjusted buffers beside the bands.
 */
import { HandedOver } from '@/workers/framework/messages'
import { WorkerServer } from '@/workers/framework/worker-server'
import { adjustBands, type AdjustStep } from './adjust'
import type { Pixels } from './filters'

new WorkerServer({
  adjust({ bands, steps }: { bands: Pixels[]; steps: AdjustStep[] }) {
    const adjusted = adjustBands(bands, steps)
    return new HandedOver(
      adjusted,
      adjusted.map(({ data }) => data.buffer),
    )
  },
})
