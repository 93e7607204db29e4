import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { restReason, type JobPageOptions } from '@lathmere/framework'
import type { Hw2Info } from './info'

/** Options of both models for the pages of a job. */
export const JOB_PAGE: JobPageOptions<Hw2Info> = {
  restReason: ({ isLidOpen, hasKey }) => restReason(isLidOpen, hasKey),
  burnsOnce: (mode) => mode === MODE.LASER_CONVEYOR_FEEDER,
}
