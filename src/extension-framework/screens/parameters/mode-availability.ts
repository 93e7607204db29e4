import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Model, ModeOption } from '../../machine/model'

/** Modes that the application has no job screens for, whatever the model. */
const WITHOUT_JOBS: readonly string[] = [
  MODE.PRINTER_KNIFE_CUT,
  MODE.LASER_CONVEYOR_FEEDER,
  MODE.CURVE_PROCESS,
  MODE.BATCH_PROCESS,
  MODE.BATCH_PROCESS_VARIABLES,
]

let areAllOpen = false

/** Lets developers try the modes that are refused. */
export const openAllModes = (isOpen: boolean): void => {
  areAllOpen = isOpen
}

export const isModeAvailable = ({ isUnavailable }: ModeOption): boolean => areAllOpen || !isUnavailable

/** Whether a page in this mode can become a job, or a frame. */
export const hasJobs = ({ modes }: Pick<Model<any>, 'modes'>, mode: string): boolean =>
  areAllOpen || !(WITHOUT_JOBS.includes(mode) || modes.find(({ value }) => value === mode)?.lacksJobs)
