import type { Layout } from '../../base'
import { isItemDisabled, isItemVisible } from '../rules'
import type { FormItem, FormValues } from '../types'

interface FormControl {
  item: FormItem
  disabled: boolean
}

export interface FormRow {
  item: FormItem
  /**
   * The row's own widget comes first, then those of its group. Phones keep the rows of hidden buttons, without them.
   */
  controls: FormControl[]
}

const BUTTON_LIKE = ['button', 'text']
const WITHOUT_CHILDREN = ['curve', 'multiPoint']

const isColumn = ({ type, direction }: FormItem) => type === 'group' && direction === 'column'

/** The rows of a form, with every rule of its items settled. */
export function formRows(items: readonly FormItem[], values: FormValues, layout: Layout): FormRow[] {
  const isPhone = layout === 'phone'
  const control = (item: FormItem): FormControl => ({ item, disabled: isItemDisabled(item.disabled, values) })
  const isVisible = (item: FormItem) => isItemVisible(item.visible, values)

  const row = (item: FormItem): FormRow => {
    const hasChildren = !isPhone || !WITHOUT_CHILDREN.includes(item.name ?? '')
    const own = item.widget && isVisible(item) && !item.tipVisible ? [control(item)] : []
    const children = hasChildren ? (item.childs ?? []).filter(isVisible).map(control) : []
    return { item, controls: [...own, ...children] }
  }

  return items.flatMap((item) => {
    if (isColumn(item) && (isPhone || isVisible(item))) {
      const children = item.childs ?? []
      const shown = children.filter((child) => isVisible(child) || (isPhone && child.widget === 'unitInput'))
      return [...(item.label && !isPhone ? [row({ ...item, childs: [] })] : []), ...shown.map(row)]
    }
    const keepsRow = isPhone && BUTTON_LIKE.includes(item.widget ?? '')
    return isVisible(item) || keepsRow ? [row(item)] : []
  })
}

/**
 * The value that a field shows. On phones a panel without one shows the item's default, or failing that its own value.
 */
export const fieldValue = ({ name = '', widgetAttrs = {} }: FormItem, values: FormValues, layout: Layout): unknown => {
  if (layout === 'pad') return widgetAttrs.value ?? values[name]
  return values[name] ?? (widgetAttrs.defaultValue || widgetAttrs.value)
}
