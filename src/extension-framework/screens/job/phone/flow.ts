import { PROCESSING_STEP_NAMES as STEP } from '../../../processing/job-state'
import { PROCESS_STATUS as STATUS } from '../steps'

interface Scene {
  /** The step of the job, and the page that is shown. */
  step?: string
  shown: string
  /** Whether the job may change pages: it was sent from here, or the page was opened for it. */
  canUpdatePage: boolean
}

/** The page for a step of the job. */
export function choosePage({ step, shown, canUpdatePage }: Scene, status: string | undefined, taskId: string): string {
  if (status === STATUS.CANCEL) return shown
  if (canUpdatePage) return Object.values<string | undefined>(STEP).includes(step) ? step! : shown
  return taskId ? shown : STEP.PREVIEW
}

export type JobReaction =
  'report finish' | 'report cancel' | 'tell disconnected' | 'tell canceled' | 'leave' | 'cancel forgotten job'

/** What the job page does about each new state of the machine. */
export class StatusReactions {
  private isOwnCancel = false

  /** From now on a cancelled job is the new one. */
  onSending(): void {
    this.isOwnCancel = false
  }

  to(status: string | undefined, scene: Scene & { isPageOpen: boolean; isConnected: boolean }): JobReaction[] {
    const { step, shown, canUpdatePage, isPageOpen, isConnected } = scene
    switch (status) {
      case STATUS.PROCESSED:
        return ['report finish']
      case STATUS.CANCEL: {
        const isOwn = this.isOwnCancel
        this.isOwnCancel = false
        return isOwn || !isPageOpen || !canUpdatePage ? ['report cancel'] : ['report cancel', 'tell canceled', 'leave']
      }
      case STATUS.DISCONNECT:
        return isPageOpen && !isConnected && shown !== STEP.PREVIEW ? ['tell disconnected'] : []
      case STATUS.READY:
        if (canUpdatePage && step !== STEP.PREVIEW) return []
        // The machine still holds an older job, which would start at its button.
        this.isOwnCancel = true
        return ['cancel forgotten job']
      default:
        return []
    }
  }
}
