import { isPad, openLink } from '../base'
import type { ToastHandle } from '../components'
import type { ModalService } from './modal-service'
import type { ToastRequest } from './options'

export interface KeepAliveRequest extends Pick<
  ToastRequest,
  'duration' | 'uniqueId' | 'forbidClick' | 'teleport' | 'whiteBackground'
> {
  content?: string
  linkText?: string
  link?: string
  /** Takes the place of opening the link. */
  customCb?: (parameters?: unknown) => void
  customCbParams?: unknown
}

/** The one hint that belongs to the current way of working; it can be shown again on the next screen. */
export class KeepAliveMessage {
  private toast?: ToastHandle
  private request?: ToastRequest

  constructor(private readonly modal: Pick<ModalService, 'showToast'>) {}

  cleanKeepAliveMessage = (): void => {
    this.toast?.close()
    this.toast = this.request = undefined
  }

  /** The user turns to another screen. */
  hide = (): void => {
    if (!isPad()) return this.cleanKeepAliveMessage()
    this.toast?.close()
    this.toast = undefined
  }

  showlastKeepAliveMessageIfExist = (): void => {
    if (this.request && !this.toast) this.toast = this.modal.showToast(this.request)
  }

  /** On pads the hint stays until it is closed. */
  showKeepAliveMessage(record: KeepAliveRequest): void {
    this.cleanKeepAliveMessage()
    this.request = {
      icon: 'info',
      type: 'html',
      msg: record.content,
      linkTips: record.linkText,
      duration: isPad() ? 0 : record.duration || 3000,
      closeable: isPad(),
      forbidClick: record.forbidClick,
      teleport: record.teleport,
      whiteBackground: record.whiteBackground,
      uniqueId: record.uniqueId ?? (isPad() ? 'keep-alive-message-uniqueId' : undefined),
      addSpace: true,
      closeCb: this.cleanKeepAliveMessage,
      openCb: () => {
        if (record.customCb) record.customCb(record.customCbParams)
        else if (record.link) openLink(record.link)
      },
    }
    this.showlastKeepAliveMessageIfExist()
  }
}
