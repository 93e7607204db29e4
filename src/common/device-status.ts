import { PROCESSING_EVENT } from './enums'

/**
 * A machine's own status word as a shared state. Models differ in what a word means that their map lacks: by default it
 * means nothing; `ifMissing` says otherwise.
 */
export function mapDeviceStatus(
  status: string | undefined,
  map: Record<string, string> | undefined,
  ifMissing?: string,
): string | undefined {
  if (status === undefined || status === PROCESSING_EVENT.DISCONNECT) return status
  if (!map || !Object.keys(map).length) return status
  return Object.hasOwn(map, status) ? map[status] : ifMissing
}

const JOB_STATES: readonly (string | undefined)[] = [
  PROCESSING_EVENT.PAUSE_PROCESS,
  PROCESSING_EVENT.BEFORE_START,
  PROCESSING_EVENT.START_PROCESS,
]

/** Whether a job waits, runs or is paused. */
export const isJobState = (status: string | undefined): boolean => JOB_STATES.includes(status)

export const isFramingState = (status: string | undefined): boolean =>
  status === PROCESSING_EVENT.FRAME_READY || status === PROCESSING_EVENT.FRAME_WORKING
