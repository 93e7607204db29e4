import type { CSSProperties } from 'vue'
import type { Size } from '../../base'

export type ToastPreset = 'vrk' | 'dv'

export interface ToastOptions {
  message?: Size
  /** "html" shows the message and the link as markup. */
  type?: string
  icon?: string
  iconSize?: Size
  iconPrefix?: string
  loadingType?: string
  /** Milliseconds; 0 keeps the toast until it is closed. */
  duration?: number
  position?: string
  wordBreak?: string
  className?: unknown
  /** The whole page ignores taps while the toast is shown. */
  forbidClick?: boolean
  closeOnClick?: boolean
  layout?: string
  overlay?: boolean
  overlayClass?: unknown
  overlayStyle?: CSSProperties
  closeOnClickOverlay?: boolean
  zIndex?: Size
  teleport?: string | HTMLElement
  transition?: string

  kind?: string
  yOffset?: number

  closeable?: boolean
  whiteBackground?: boolean
  linkTips?: string
  addSpace?: boolean
  /** 1 adds buttons to close and to confirm, 2 a labelled one. */
  scene?: Size
  btnLabel?: string
  source?: string
  topDistance?: Size
  openCb?: () => void
  closeCb?: () => void
  confirmCb?: () => void
  customCb?: () => void
}

/** Icon and colour that stand for a kind of message. */
export const TOAST_ICONS: Record<string, { name: string; color: string }> = {
  success: { name: 'msg-success', color: 'var(--vrk-success)' },
  error: { name: 'msg-error', color: 'var(--vrk-danger)' },
  warning: { name: 'msg-warning', color: 'var(--vrk-warning)' },
  info: { name: 'msg-info', color: 'var(--vrk-info)' },
}

/** The top edge of a toast that stands alone. */
export function toastStart(preset: ToastPreset, { kind, layout, yOffset, source, topDistance }: ToastOptions): number {
  if (preset === 'vrk') return kind !== 'large' && layout !== 'vertical' ? 84 + (yOffset ?? 0) : 94
  const distance = parseFloat(`${topDistance}`)
  return Number.isNaN(distance) ? (source === 'mobile' ? 84 : 72) : distance
}

export const TOAST_DEFAULTS: Record<ToastPreset, ToastOptions> = {
  vrk: { type: 'plain-text', duration: 3000, teleport: 'body', position: 'top', kind: 'small', layout: 'horizontal' },
  dv: { type: 'text', duration: 3000, teleport: 'body', position: 'top', topDistance: 103 },
}
