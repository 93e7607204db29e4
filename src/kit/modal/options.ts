import type { ToastOptions } from '../components'

type Values = Record<string, unknown>

/** A toast by its message keys; a text that is no key is shown as it is. */
export interface ToastRequest extends Pick<
  ToastOptions,
  | 'icon'
  | 'wordBreak'
  | 'duration'
  | 'closeable'
  | 'overlay'
  | 'forbidClick'
  | 'scene'
  | 'teleport'
  | 'whiteBackground'
  | 'layout'
  | 'topDistance'
  | 'addSpace'
  | 'openCb'
  | 'closeCb'
  | 'confirmCb'
  | 'customCb'
> {
  msg?: string
  /** Values of `msg`, `linkTips` and `btnLabel`. */
  params?: Values
  type?: 'text' | 'html'
  linkTips?: string
  btnLabel?: string
  uniqueId?: string
}

/** A message with an optional link behind it. */
export interface MessageRequest {
  /** Name under which the message can be changed or taken back. */
  key?: string
  /** "info", "success", "warning", "error" or "loading"; the icon, unless `options` names one. */
  type?: string
  contentI18nKey?: string
  contentI18nArgs?: Values
  render?: {
    textI18nKey?: string
    link?: { labelI18nKey?: string; href?: string; onClick?: () => void; closable?: boolean; onClose?: () => void }
  }
  options?: Omit<ToastRequest, 'msg' | 'params' | 'type' | 'linkTips'>
}

export interface RenameRequest {
  name?: string
  title?: string
  confirmTxt?: string
  inputType?: string
  maxLength?: number
  teleport?: string
  supportEmoji?: boolean
  onConfirm?: (text: string) => void
  onCancel?: () => void
}

export interface ConfirmRequest {
  title?: string
  msg?: string
  confirmButtonText?: string
  /** Without it there is no cancel button. */
  cancelButtonText?: string
  /** The layer of a question that lies over a dialog with a layer of its own. */
  zIndex?: number
}
