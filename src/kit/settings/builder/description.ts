import type { DialogOptions } from '../../components'

export interface LabelProps {
  /** A message key or a text. */
  title?: string
  /** Below the title. */
  labelTips?: string
  value?: string
  /** Explains the field in a dialog. */
  tips?: Partial<DialogOptions> & { click?: () => void }
  bottomTips?: string
  icon?: { name?: string; size?: string; class?: string; position?: string; click?: () => void }
  showRedDot?: boolean
  /** The row leads to `href`, or does what `click` says. */
  arrow?: boolean
  color?: string
  fontSize?: string
  fontWeight?: string
  href?: string
  click?: () => void
}

/** A widget as a plain record: its own properties and those of its row. Values may be reactive cells. */
export interface WidgetDescription {
  labelProps?: LabelProps
  hidden?: boolean
  /** A line under the widget; in a group, between its children. */
  showDivider?: boolean
  [property: string]: any
}
