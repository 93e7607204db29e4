import { PROCESS_STATUS as STATUS } from '../steps'

export type BarAction = 'cancel' | 'cancel sending' | 'give up' | 'redo' | 'pause' | 'continue' | 'confirm'

export interface Bar {
  secondary?: BarAction
  primary?: BarAction
  canMinimize: boolean
}

export interface BarScene {
  /** The state of the job, and the one before it. */
  status: string
  previous?: string
  isConnected: boolean
  /** The head drives back to its origin. */
  isReturning?: boolean
  /** The job waits for the button on the machine. */
  isReady?: boolean
  /** Whether it has runs that have not been sent yet. */
  hasMoreRuns?: boolean
}

const BARS: Record<string, Bar> = {
  [STATUS.SENDING]: { secondary: 'cancel sending', canMinimize: false },
  [STATUS.READY]: { secondary: 'cancel', canMinimize: false },
  [STATUS.HEAT_STARTED]: { secondary: 'cancel', canMinimize: false },
  [STATUS.PROCESSING]: { secondary: 'cancel', primary: 'pause', canMinimize: true },
  [STATUS.PAUSE]: { secondary: 'cancel', primary: 'continue', canMinimize: true },
  [STATUS.PROCESSED]: { secondary: 'redo', primary: 'confirm', canMinimize: false },
  [STATUS.IDLE]: { secondary: 'redo', primary: 'confirm', canMinimize: false },
  [STATUS.CANCEL]: { secondary: 'redo', primary: 'confirm', canMinimize: false },
  [STATUS.DISCONNECT]: { primary: 'confirm', canMinimize: false },
}
const AFTER_LOSS: string[] = [STATUS.PROCESSED, STATUS.IDLE, STATUS.CANCEL]

/** What the user can do with a job in its present state. */
export function chooseBar(scene: BarScene, couldMinimize: boolean): Bar {
  const { status, previous, isConnected, isReturning, isReady, hasMoreRuns } = scene
  // The machine has not taken the job yet, whatever it reports.
  if (isReturning) return BARS[STATUS.SENDING]
  if (!isConnected && previous === STATUS.DISCONNECT && AFTER_LOSS.includes(status)) return BARS[STATUS.DISCONNECT]
  if (status === STATUS.PROCESSED && hasMoreRuns) return { secondary: 'give up', canMinimize: false }
  const bar = BARS[status] ?? { canMinimize: couldMinimize }
  return isReady ? { secondary: bar.secondary, canMinimize: false } : bar
}
