import { WorkerServer } from '@/workers/framework/worker-server'
import { runPixelSteps, type AdjustStep } from './adjust'
import type { Pixels } from './filters'

new WorkerServer({
  adjust({ pixels, steps }: { pixels: Pixels; steps: AdjustStep[] }) {
    runPixelSteps(pixels, steps)
    return pixels.data
  },
})
