import { mapValues } from 'es-toolkit'
import { h, unref, type FunctionalComponent } from 'vue'
import { Divider } from '../../components'
import SettingRow from '../form/SettingRow.vue'
import type { LabelProps, WidgetDescription } from './description'
import { toSettingRow, translations, type WidgetName } from './translations'

type Widget = FunctionalComponent<WidgetDescription>

/** A row of a setting from a description, whose reactive cells are read each time it is drawn. */
function createWidget(name: WidgetName): Widget {
  const component: Widget = (props, { slots }) => {
    const description: WidgetDescription = mapValues(props, unref)
    const row = toSettingRow(name, name === 'Label' ? { labelProps: description as LabelProps } : description)
    if (!row) return null
    return [h(SettingRow, { row }, { default: slots.content }), description.showDivider && h(Divider)]
  }
  component.displayName = name
  component.inheritAttrs = false
  return component
}

const rows = mapValues(translations, (_, name) => createWidget(name))

/** A title, and below it the rows that it is given. */
const Group: Widget = (props, { slots }) => {
  const { labelProps, hidden }: WidgetDescription = mapValues(props, unref)
  return hidden ? null : [labelProps?.title && h(rows.Label, { ...labelProps }), slots.default?.()]
}
Group.inheritAttrs = false

/** The widgets by the names under which machines ask for them. */
export const widgets = { ...rows, default: rows.Label, Group, Divider }
