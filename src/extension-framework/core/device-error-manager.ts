/*
 * Queues a machine's alarms and derives from the first one what the dialog shows. A new alarm goes
 * to the front and opens the dialog if it is closed; each answer removes the front alarm and shows
 * the next, until the queue is empty and the dialog closes. The list itself is not reactive, so
 * every change to it must be followed by updateUIState.
 */
import { reactive, ref, shallowReactive } from 'vue'
import type { DeviceExt } from './device-ext'
import { messageServices } from '../messages/message-services'
import type { DeviceError } from './types'

export interface DeviceErrorState {
  errorInfo?: DeviceError
  isShowHowToResolve: boolean
  isShowIgnore: boolean
  isShowClose: boolean
  headerMsg: string
  contentMsg: string
  link: string
  type: string
  /** The last alarm was dealt with. */
  close: boolean
}

/** On BZ1 these alarms may be closed without an answer. */
const CLOSABLE_ON_BZ1 = ['M9064 S4-2', 'M363 S3', 'M9064 S1-2']

/** The alarms of one machine, the newest first; the dialog shows one after the other. */
export class DeviceErrorManager {
  readonly errorModalList: DeviceError[] = []
  readonly newDeviceError = reactive({ msg: '', code: '' })
  readonly isShowDeviceErrorModal = ref(false)
  readonly uiState: DeviceErrorState
  private errorIgnoreList: string[] = []

  constructor(private readonly ext: DeviceExt) {
    this.uiState = shallowReactive(this.createState(undefined))
  }

  get hasError(): boolean {
    return this.errorModalList.length > 0
  }

  insertDeviceError(error: DeviceError): void {
    // Alarms without a code are dropped, since the queue and the ignore list tell alarms apart by
    // it.
    if (!error.code || this.errorIgnoreList.includes(error.code)) return
    Object.assign(this.newDeviceError, { msg: error.msg, code: error.code })
    const queued = this.errorModalList.findIndex(({ code }) => code === error.code)
    // A repeated alarm moves to the front instead of being queued twice: with B, A waiting,
    // another A gives A, B. The object already queued is kept, not the new one.
    this.errorModalList.unshift(queued < 0 ? error : this.errorModalList.splice(queued, 1)[0])
    this.updateUIState()
    // An open dialog already follows uiState, so neither it nor the native warning is started
    // again.
    if (this.isShowDeviceErrorModal.value) return
    this.ext.deviceContext.openNative?.deviceWarning(true)
    this.isShowDeviceErrorModal.value = true
    messageServices.showDeviceError?.(this.ext)
  }

  handleConfirmEvent(): void {
    // Must run before checkHasError, which puts the next alarm into errorInfo.
    this.uiState.errorInfo?.confirmAction?.()
    this.checkHasError()
  }

  async handleHowResolveEvent(): Promise<void> {
    const { link } = this.uiState
    if (link) await this.ext.deviceContext.openNative?.openWebInApp(link)
  }

  /** Alarms of this code are silent until the machine is chosen again. */
  handleIgnoreEvent(): void {
    // The code is read first, as afterwards the state describes the next alarm.
    const code = this.uiState.errorInfo?.code
    if (code) this.addErrorIgnoreList(code)
    this.checkHasError()
  }

  handleCloseEvent(): void {
    this.checkHasError()
  }

  clearErrorIgnoreList(): void {
    this.errorIgnoreList = []
  }

  addErrorIgnoreList(code: string): void {
    if (code && !this.errorIgnoreList.includes(code)) this.errorIgnoreList.push(code)
  }

  closeDeviceErrorModal(): void {
    this.ext.deviceContext.openNative?.deviceWarning(false)
    this.isShowDeviceErrorModal.value = false
  }

  private checkHasError(): void {
    this.errorModalList.shift()
    if (this.hasError) return this.updateUIState()
    this.closeDeviceErrorModal()
    // Set only after the last alarm; the next insert resets it through createState.
    this.uiState.close = true
  }

  private updateUIState(): void {
    Object.assign(this.uiState, this.createState(this.errorModalList[0]))
  }

  private createState(error: DeviceError | undefined): DeviceErrorState {
    const { config } = this.ext
    const link = error?.faqUrl ?? config.supportUrls?.faqUrl ?? ''
    const isBZ1 = config.id === 'BZ1'
    // The alarm's own settings win, even when they are false. Without them help is offered if
    // there is a link, and ignoring is allowed on models other than BZ1. Without an alarm all
    // three buttons are hidden.
    return {
      errorInfo: error,
      isShowHowToResolve: !!error && (error.isShowHowToResolve ?? !!link),
      isShowIgnore: !!error && (error.canBeIgnored ?? !isBZ1),
      isShowClose: !!error && isBZ1 && CLOSABLE_ON_BZ1.includes(error.code),
      headerMsg: error ? `${error.msg}.title` : '',
      contentMsg: error ? `${error.msg}.content` : '',
      link,
      type: error?.type ?? '',
      close: false,
    }
  }
}
