import type { Component } from 'vue'
import type { FieldAttrs } from '../panel/types'
import type { HelpContent } from '../panel/widgets/help'

/** Properties of a setting's widget, and what the machine does when it is used. */
export interface SettingAttrs extends FieldAttrs {
  disabled?: boolean
  onUpdateValue?: (value: any) => unknown
  onClick?: (event?: MouseEvent) => unknown
  onBlur?: (text: string) => unknown
}

/** One setting, or with the type "group" a row of them. */
export interface SettingItem {
  id: string
  type: string
  label?: string
  value?: any
  attrs?: SettingAttrs
  hidden?: boolean
  disabled?: boolean
  /** Its place, and the card in which it stands with others. */
  sort?: number
  group?: string
  tips?: { content?: HelpContent; hasClose?: boolean }
  icon?: string
  /** The row leads to `href`. */
  arrow?: boolean
  href?: string
  showRedDot?: boolean
  hideTitle?: boolean
  className?: string
  cellClass?: string
  /** Drawn in place of a widget. */
  cmp?: Component
  children?: SettingItem[]
  /** A child that stands beside the group's label. */
  extra?: boolean
  suffix?: SettingItem
  /** A further sign beside the label. */
  labelSuffix?: { iconName?: string; iconClick?: () => void; [property: string]: unknown }
  [key: string]: any
}
