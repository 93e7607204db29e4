import { PROCESSING_MODE } from '@/common/enums'

/** Where the job screens stand. */
export const PROCESSING_STEP_NAMES = {
  PREVIEW: 'PREVIEW',
  UPLOAD: 'UPLOAD',
  PROCESSING: 'PROCESSING',
  FINISH: 'Finish',
} as const
export type ProcessingStep = (typeof PROCESSING_STEP_NAMES)[keyof typeof PROCESSING_STEP_NAMES]

/** What the job screens observe of a job. Times are in seconds, except `timeUse`; -1 is an unknown time. */
export const initialJobState = () => ({
  processingMode: PROCESSING_MODE.LASER_PLANE as string,
  isReliefProcess: false,
  processStartPoint: '',
  totalTime: -1,
  totalTaskTime: -1,
  /** Milliseconds, used or left. */
  timeUse: 0,
  realTimeUse: 0,
  stepName: PROCESSING_STEP_NAMES.PREVIEW as ProcessingStep,
  pauseProcessingLoading: false,
  cancelProcessingLoading: false,
  /** The job waits for the button on the machine. */
  showReadyPop: false,
  pressHeatingVisible: false,
  isDeviceInProcessing: false,
  isProcessingPaused: false,
  isProcessingFinished: false,
  isProcessingCanceled: false,
  currentProcessStatus: undefined as string | undefined,
  isShowEstimateTime: true,
  isShowCountTime: true,
  isConnected: true,
  canUpdatePage: false,
  isRepeatProcess: false,
  shouldBackToOrigin: false,
  uploadChecking: false,
})

export type JobState = ReturnType<typeof initialJobState>
