import type { EscapeMeaning } from './actions'

/** Options of every tip dialog; the texts arrive translated. */
export interface TipModalOptions {
  title?: string
  /** Markup, unless `allowHtml` is false. */
  content?: string
  allowHtml?: boolean
  icon?: string
  image?: string
  hasConfirm?: boolean
  confirmTxt?: string
  hasCancel?: boolean
  cancelTxt?: string
  escapeMeans?: EscapeMeaning
  closeOnCancel?: boolean
  hasClose?: boolean
  /** A link to more, which also closes the dialog. */
  hasSupply?: boolean
  supplyTxt?: string
  supplyClass?: string
  popZIndex?: number
  onConfirm?: () => unknown
  onCancel?: () => unknown
  onSupply?: () => unknown
}

/** The same options under the names that the callers of `showVrkModalTip` use. */
export interface KitTipOptions {
  title?: string
  message?: string
  allowHtml?: boolean
  icon?: string
  image?: string
  showConfirmButton?: boolean
  confirmButtonText?: string
  showCancelButton?: boolean
  cancelButtonText?: string
  showCloseButton?: boolean
  showAdditionalButton?: boolean
  additionalButtonText?: string
  confirm?: () => unknown
  cancel?: () => unknown
  supply?: () => unknown
}

const NAMES: Record<keyof KitTipOptions, keyof TipModalOptions> = {
  title: 'title',
  message: 'content',
  allowHtml: 'allowHtml',
  icon: 'icon',
  image: 'image',
  showConfirmButton: 'hasConfirm',
  confirmButtonText: 'confirmTxt',
  showCancelButton: 'hasCancel',
  cancelButtonText: 'cancelTxt',
  showCloseButton: 'hasClose',
  showAdditionalButton: 'hasSupply',
  additionalButtonText: 'supplyTxt',
  confirm: 'onConfirm',
  cancel: 'onCancel',
  supply: 'onSupply',
}

export const toTipModalOptions = (options: KitTipOptions): TipModalOptions =>
  Object.fromEntries(
    Object.entries(NAMES)
      .filter(([name]) => options[name as keyof KitTipOptions] !== undefined)
      .map(([name, target]) => [target, options[name as keyof KitTipOptions]]),
  )
