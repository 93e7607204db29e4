import { isPad, mountDialog, openLink, translate, translateMarkup } from '../base'
import {
  ModalCenterColumn,
  openNumberEntry,
  removeDvToasts,
  RenamePopup,
  showDialog,
  showDvToast,
  showToast,
  TipModal,
  toTipModalOptions,
  WarningModal,
  type KitTipOptions,
  type NumberEntryOptions,
  type ShowToastOptions,
  type TipModalOptions,
  type ToastHandle,
} from '../components'
import type { AlarmQueue } from './alarm-queue'
import DeviceErrorModal from './DeviceErrorModal.vue'
import ImageTextDialog from './ImageTextDialog.vue'
import { askForLossFonts, type LossFontsAction } from './loss-fonts'
import type { ConfirmRequest, MessageRequest, RenameRequest, ToastRequest } from './options'
import PreviewPathDialog from './PreviewPathDialog.vue'
import RemindDialog from './RemindDialog.vue'

// Components' properties, which their own types check where they are used in templates.
type Properties = Record<string, unknown>

export interface ModalPolicy {
  /** With "any", a new toast takes the place of the last one; with "same id", only of one with its id. */
  replaces: 'any' | 'same id'
}

/** Shows toasts and dialogs by message keys. The application and the device extensions each have one. */
export class ModalService {
  private lastToast?: ToastHandle
  private readonly kitToasts = new Map<string, ToastHandle>()

  constructor(private readonly policy: ModalPolicy = { replaces: 'same id' }) {}

  i18nStr(key?: string, values?: Properties): string {
    return translate(key, values)
  }

  showToast(request: ToastRequest): ToastHandle {
    const { msg, params, type = 'text', icon, linkTips, btnLabel, uniqueId, ...rest } = request
    const text = type === 'html' ? translateMarkup : translate
    const message = text(msg, params)
    const id = uniqueId || (icon || 'info') + (message || 'default_msg')
    removeDvToasts(id)
    if (this.policy.replaces === 'any') this.lastToast?.remove()
    this.lastToast = showDvToast({
      wordBreak: 'normal',
      layout: 'horizontal',
      topDistance: undefined,
      ...rest,
      message,
      type,
      icon: icon ?? (isPad() ? 'info' : undefined),
      linkTips: text(linkTips, params),
      btnLabel: translate(btnLabel, params),
      source: isPad() ? undefined : 'mobile',
      uniqueId: id,
    })
    return this.lastToast
  }

  showMessage({ type, contentI18nKey, contentI18nArgs, render, options = {} }: MessageRequest): ToastHandle {
    const link = render?.link
    const hasText = !!translate(contentI18nKey, contentI18nArgs)
    return this.showToast({
      addSpace: true,
      closeable: link?.closable,
      closeCb: link?.onClose,
      ...options,
      msg: hasText ? contentI18nKey : render?.textI18nKey,
      params: contentI18nArgs,
      type: 'html',
      icon: options.icon || type,
      linkTips: link?.labelI18nKey,
      openCb: options.openCb ?? link?.onClick ?? (() => link?.href && openLink(link.href)),
    })
  }

  showLossFontsDialog(request: { useLegacy?: boolean }): Promise<LossFontsAction> {
    return askForLossFonts(this, request)
  }

  /** Texts arrive translated. While a toast with the same id is open, that one is returned. */
  showVrkToast(options: ShowToastOptions): ToastHandle {
    const { uniqueId } = options
    const open = uniqueId ? this.kitToasts.get(uniqueId) : undefined
    if (open) return open
    const toast = showToast({
      icon: 'info',
      wordBreak: 'break-all',
      closeOnClick: options.forbidClick,
      ...options,
      onClose: () => {
        if (uniqueId) this.kitToasts.delete(uniqueId)
        options.onClose?.()
      },
    })
    if (uniqueId) this.kitToasts.set(uniqueId, toast)
    return toast
  }

  showTipModal(options: TipModalOptions & { onClose?: () => void }) {
    return mountDialog(TipModal, {
      ...options,
      title: translate(options.title),
      content: translate(options.content),
      supplyTxt: translate(options.supplyTxt),
      confirmTxt: translate(options.confirmTxt),
      cancelTxt: translate(options.cancelTxt),
    })
  }

  /** Texts arrive translated. Phones show the message as plain text unless told otherwise. */
  showVrkModalTip(options: KitTipOptions): void {
    mountDialog(TipModal, { allowHtml: isPad(), ...toTipModalOptions(options) })
  }

  /** The name is the user's own text. */
  showRenameModal({ title, confirmTxt, ...rest }: RenameRequest): void {
    mountDialog(RenamePopup, {
      ...rest,
      title: translate(title),
      confirmTxt: translate(confirmTxt) || undefined,
    })
  }

  /** The keyboard for numbers: beside the field on pads, as a sheet on phones. */
  showNumberKeyboard(options: NumberEntryOptions) {
    return { exposed: openNumberEntry(options) }
  }

  /** Texts arrive translated. */
  showDeviceWarnModal(properties: Properties): void {
    mountDialog(WarningModal, properties)
  }

  /** Texts arrive translated. */
  showCenterColumnModal(properties: Properties): void {
    mountDialog(ModalCenterColumn, { toShow: true, hasClose: true, ...properties })
  }

  /** True when the user confirms, false when they cancel. */
  showConfirmDialog({ title, msg, confirmButtonText, cancelButtonText, zIndex }: ConfirmRequest): Promise<boolean> {
    return showDialog({
      title: translate(title),
      message: translate(msg),
      messageAlign: 'center',
      buttonDirection: 'horizontal',
      confirmButtonText: translate(confirmButtonText ?? 'common.msg.ok'),
      showCancelButton: !!cancelButtonText,
      cancelButtonText: translate(cancelButtonText),
      zIndex,
    }).then(
      () => true,
      () => false,
    )
  }

  /** Texts arrive translated. */
  showRemindDialog(properties: Properties): void {
    mountDialog(RemindDialog, properties)
  }

  /** Texts arrive translated. */
  showImageTextDialog(properties: Properties): void {
    mountDialog(ImageTextDialog, properties)
  }

  /** Shows the alarms of a queue, until it is empty. */
  showDeviceErrorModal(queue: AlarmQueue): void {
    mountDialog(DeviceErrorModal, { queue })
  }

  showPreviewPathDialog(): void {
    mountDialog(PreviewPathDialog)
  }

  /** A notice at the top; while it is loading, it can be cancelled. */
  showTopToast({
    icon,
    msg,
    duration,
    cancel,
  }: {
    icon?: string
    msg?: string
    duration?: number
    cancel?: () => void
  }) {
    const icons: Record<string, string> = { loading: 'loading', success: 'success', fail: 'error', cancle: 'info' }
    showDvToast({
      icon: icons[icon ?? ''],
      message: msg,
      duration: duration || 2000,
      closeable: icon === 'loading',
      onClose: cancel,
    })
  }
}
