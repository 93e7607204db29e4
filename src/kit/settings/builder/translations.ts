/*
 * Turns the description of a widget into the setting that the settings form can draw.
 * `toSettingRow` is the way in: it drops what is not to be seen, takes the label's part from
 * `labelOf` and the type and attributes from the entry in `translations`, and merges them into one
 * item. Each entry renames properties and callbacks, and passes on what it doesn't name when it
 * spreads `rest`. Reactive cells at the top level have been unwrapped by `createWidget` before a
 * description arrives here.
 */
import { translate } from '../../base'
import type { SelectOption } from '../../components'
import type { SettingType } from '../setting-kinds'
import type { SettingItem } from '../types'
import type { LabelProps, WidgetDescription } from './description'

/**
 * A union with one member for each type, so the compiler checks `attrs` against the `type` beside
 * it.
 */
type Translation = (description: WidgetDescription) => {
  [Type in SettingType]: Omit<SettingItem<Type>, 'id'> & { id?: string }
}[SettingType]

/** "name" is what the options of radios and checkboxes call their text. */
const nameOptions = (options: WidgetDescription[] = []) =>
  options.map(({ name, label = name ?? '', multiple, ...rest }) => ({ ...rest, label, multiState: multiple }))

/** A chosen option is told with the group in which it stands. */
const pathTo = (options: readonly SelectOption[] = [], value: unknown) => {
  // Looks one level deep. If group "a" holds "a1", choosing "a1" reports ["a", "a1"]; a value
  // outside the groups, "b", reports ["b"].
  const group = options.find(({ children }) => children?.some((child) => child.value === value))
  return group ? [group.value, value] : [value]
}

/**
 * Serves a single button and those of a group. `href` is passed on only together with `link`,
 * which also draws the button as text.
 */
const button = ({ id, value, iconPrefix, iconSuffix, hidden, ...rest }: WidgetDescription) => ({
  id,
  label: value,
  icon: iconPrefix ?? iconSuffix,
  hidden,
  attrs: {
    text: rest.text || rest.link,
    href: rest.link ? rest.href : undefined,
    onClick: rest.click,
    loading: rest.loading,
    disabled: rest.disabled,
  },
})

const number: Translation = ({ rightIcon, clickRightIcon, change, allowNull = true, ...rest }) => ({
  type: 'number',
  attrs: {
    ...rest,
    allowNull,
    onUpdateValue: change,
    action: clickRightIcon && { icon: rightIcon ?? 'focus', onClick: clickRightIcon },
  },
})

/**
 * The value may come as a path, as `pathTo` reports it: of ["a", "a1"] the field gets "a1", the
 * last part. A plain value passes through unchanged.
 */
const select: Translation = ({ value, options, change, ...rest }) => ({
  type: 'select',
  value: [value].flat().at(-1),
  attrs: { ...rest, options, onUpdateValue: (chosen) => change?.(pathTo(options, chosen)) },
})

/** The second vocabulary for settings, by the names of its widgets, as it reads in the first. */
export const translations = {
  Label: () => ({ type: 'text' }),
  Text: ({ content }) => ({ type: 'text', value: content }),
  Switch: ({ multiple, change, click, ...rest }) => ({
    type: 'switch',
    attrs: {
      ...rest,
      multiState: multiple,
      // `click` runs before `change`, and the result of `change` is returned, so a caller can wait
      // for it if it is a promise.
      onUpdateValue(isOn) {
        click?.()
        return change?.(isOn)
      },
    },
  }),
  RadioGroup: ({ options, change, multiple, ...rest }) => ({
    type: 'radioGroup',
    attrs: { ...rest, multiState: multiple, options: nameOptions(options), onUpdateValue: change },
  }),
  CheckboxGroup: ({ options, change, direction, ...rest }) => ({
    type: 'checkboxGroup',
    attrs: {
      ...rest,
      options: nameOptions(options),
      onUpdateValue: change,
      spaceProps: { vertical: direction === 'vertical' },
    },
  }),
  SelectPad: select,
  CascaderPad: select,
  Picker: ({ columns = [], confirm, ...rest }) => ({
    type: 'picker',
    attrs: {
      ...rest,
      options: columns.map((column: WidgetDescription) => ({ ...column, label: column.label ?? `${column.text}` })),
      // An undefined choice is not handed to `confirm`.
      onUpdateValue: (chosen) => (chosen === undefined ? undefined : confirm?.(chosen)),
    },
  }),
  // `type` becomes `inputType` because `type` already names the kind of setting. Without a
  // `maxlength` the text has no limit.
  Input: ({ type, update, blur, clear, allowEmpty = true, maxlength = Infinity, ...rest }) => ({
    type: 'input',
    attrs: { ...rest, inputType: type, allowEmpty, maxlength, onInput: update, onBlur: blur, onClear: clear },
  }),
  InputNumber: number,
  // Goes through `number` with its own names mapped to that vocabulary, and counts as a length in
  // millimetres. If `allowEmpty` is left out, the undefined `allowNull` triggers the default in
  // `number`, so the field may be emptied; an explicit false forbids it.
  InputNumberPad: ({ icon, rightIconClick, handler, allowEmpty, numberKeyboardId, ...rest }) => ({
    ...number({
      ...rest,
      isLength: true,
      rightIcon: icon,
      clickRightIcon: rightIconClick,
      change: handler,
      allowNull: allowEmpty,
    }),
    id: numberKeyboardId,
  }),
  Slider: ({ range, update, change, digits, fractionDigits, ...rest }) => ({
    type: 'sliderTips',
    attrs: {
      ...rest,
      isRange: range,
      digits: digits ?? fractionDigits,
      fractionDigits,
      onSlide: update,
      onUpdateValue: change,
    },
  }),
  // For a single button, the id, label, icon and hidden flag move into `attrs`, whereas
  // `ButtonGroup` keeps them beside `attrs` in each option.
  Button: (description) => {
    const { attrs, ...rest } = button(description)
    return { type: 'button', attrs: { ...attrs, ...rest } }
  },
  ButtonGroup: ({ options = [] }) => ({ type: 'buttonGroup', attrs: { options: options.map(button) } }),
} satisfies Record<string, Translation>

export type WidgetName = keyof typeof translations

/** Properties of the row around the widget. */
function labelOf({
  title,
  value,
  tips,
  icon,
  click,
  href,
  arrow,
  ...rest
}: LabelProps): Partial<Omit<SettingItem, 'type' | 'attrs'>> {
  // A click handler, the icon's before that of the tips, takes the place of the dialog: the row
  // then gets an icon that calls it, and `tips` stays undefined.
  const explain = icon?.click ?? tips?.click
  return {
    label: title,
    titleColor: rest.color,
    showRedDot: rest.showRedDot,
    note: rest.labelTips,
    below: rest.bottomTips,
    arrow,
    href,
    onClick: arrow ? click : undefined,
    tips: tips && !explain ? { title: tips.title, content: { text: `${tips.message ?? ''}` } } : undefined,
    labelSuffix: explain && { iconName: icon?.name ?? 'info', iconClick: explain },
  }
}

/** The widgets that have no place without a label. */
const LABELLED: WidgetName[] = [
  'Text',
  'Input',
  'Picker',
  'CheckboxGroup',
  'RadioGroup',
  'InputNumber',
  'InputNumberPad',
]

/** A setting and what stands in its row; nothing when it is not to be seen. */
export function toSettingRow(name: WidgetName, { labelProps, ...description }: WidgetDescription) {
  if (description.hidden || (!labelProps && LABELLED.includes(name))) return undefined
  const { id = name, value } = description
  // The order matters: the translation comes last, so the value of a select, already cut down to
  // its last part, replaces the raw one set here.
  const item: SettingItem = { id, value, ...labelOf(labelProps ?? {}), ...translations[name](description) }
  // A Label has no control of its own. A `value` in `labelProps` is put in front as a text, so a
  // Switch with one gives two controls: the text, then the switch.
  const controls: SettingItem[] = name === 'Label' ? [] : [item]
  if (labelProps?.value) controls.unshift({ id: 'label-value', type: 'text', value: translate(labelProps.value) })
  if (name === 'Text' && description.link) {
    const { link, url, click } = description
    // With both a `click` and a `url`, `click` wins and the address is not passed on.
    const attrs = click ? { text: true, onClick: click } : { text: true, href: url }
    controls.push({ id: 'link', type: 'button', label: link, attrs })
  }
  return { item, extras: [], controls }
}
