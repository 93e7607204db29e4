/** The alarms of one machine as their dialog needs them: the first of the queue, and what may be done about it. */
export interface AlarmQueue {
  /** Reactive. */
  readonly uiState: {
    errorInfo?: { code: string; img?: string; confirmLabelKey?: string; cancelLabelKey?: string; faqLabelKey?: string }
    /** Missing for the machine in use. */
    machineName?: string
    headerMsg: string
    contentMsg: string
    type: string
    isShowIgnore: boolean
    isShowClose: boolean
    isShowHowToResolve: boolean
    /** The last alarm was dealt with. */
    close: boolean
  }
  handleConfirmEvent(): void
  handleIgnoreEvent(): void
  handleCloseEvent(): void
  handleHowResolveEvent(): unknown
}
