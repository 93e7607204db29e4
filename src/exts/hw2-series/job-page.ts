import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { restReason, type JobScreenOptions } from '@lathmere/framework'
import type { Hw2Info } from './info'

/** Options of both models for the pages of a job. */
export const JOB_PAGE: JobScreenOptions<Hw2Info> = {
  restReason: ({ isLidOpen, hasKey }) => restReason(isLidOpen, hasKey),
  burnsOnce: (mode) => mode === MODE.LASER_CONVEYOR_FEEDER,
}
