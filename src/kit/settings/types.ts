import type { Component } from 'vue'
import type { FieldAttrs } from '../panel/types'
import type { HelpContent } from '../panel/widgets/help'

/** Properties of a setting's widget, and what the machine does when it is used. */
export interface SettingAttrs extends FieldAttrs {
  disabled?: boolean
  onUpdateValue?: (value: any) => unknown
  onClick?: (event?: MouseEvent) => unknown
  onBlur?: (text: string) => unknown
  /** Hears of each change of a text; of two that come while one is taken over, only of the last. */
  onInput?: (text: string) => unknown
  /** Hears of a slider while it is dragged. */
  onSlide?: (value: any) => unknown
  /** A slider with two ends. */
  isRange?: boolean
  /** A number in millimetres, shown in the user's unit of length. */
  isLength?: boolean
  /** A button beside a number, such as one that measures it. */
  action?: { icon: string; onClick: () => unknown }
  /** Milliseconds for which a value rests before it is handed on. */
  debounceTime?: number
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
  tips?: { title?: string; content?: HelpContent; hasClose?: boolean }
  icon?: string
  /** The row leads to `href`, or to what `onClick` does; one that unfolds points up or down. */
  arrow?: boolean | 'up' | 'down'
  href?: string
  onClick?: () => unknown
  titleColor?: string
  /** A line under the label, and one with markup under the row. */
  note?: string
  below?: string
  showRedDot?: boolean
  hideTitle?: boolean
  className?: string
  cellClass?: string
  /** The component in place of a widget. */
  cmp?: Component
  children?: SettingItem[]
  /** A child that stands beside the group's label. */
  extra?: boolean
  suffix?: SettingItem
  /** A further sign beside the label. */
  labelSuffix?: { iconName?: string; iconClick?: () => void; [property: string]: unknown }
  [key: string]: any
}
