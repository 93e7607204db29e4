import type { Component } from 'vue'
import type { AttrsOf } from '../panel/field-kinds'
import type { HelpContent } from '../panel/widgets/help'
import type { SettingKinds, SettingType } from './setting-kinds'

/** What every setting has, whatever its type. */
interface ItemBase {
  id: string
  label?: string
  value?: any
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
  labelSuffix?: { iconName?: string; iconClick?: () => void }
}

/** One setting, of the named type or of any; with the type "group" a row of them. */
export type SettingItem<Type extends SettingType = SettingType> = Type extends SettingType
  ? ItemBase & { type: Type; attrs?: AttrsOf<SettingKinds, Type> }
  : never
