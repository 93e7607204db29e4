import { debounce } from 'es-toolkit'
import { h, type FunctionalComponent, type VNodeChild } from 'vue'
import { openLink } from '../../base'
import { Checkbox, CheckboxGroup, Divider, Input, Select, Switch, type SelectOption } from '../../components'
import NumberField from '../../panel/widgets/NumberField.vue'
import PickerField from '../../panel/widgets/PickerField.vue'
import RadioField from '../../panel/widgets/RadioField.vue'
import SliderField from '../../panel/widgets/SliderField.vue'
import type { FieldOption } from '../../panel/types'
import ActionButton from '../widgets/ActionButton.vue'
import BuiltLabel from './BuiltLabel.vue'
import type { WidgetDescription } from './description'
import LabelRow from './LabelRow.vue'

type Widget = FunctionalComponent<WidgetDescription>

/** A widget that draws its row from `labelProps`, and in it what `draw` says. */
function widget(
  displayName: string,
  draw?: (props: WidgetDescription) => VNodeChild,
  { isWide = false, needsLabel = false, hideTitle = false } = {},
): Widget {
  const component: Widget = (props, { slots }) => {
    const { labelProps } = props
    if (needsLabel && !labelProps) return null
    return h(
      LabelRow,
      { labelProps, isWide, hideTitle },
      draw || slots.default ? { default: () => draw?.(props) ?? slots.default?.() } : undefined,
    )
  }
  component.displayName = displayName
  component.inheritAttrs = false
  return component
}

type Callback = (value: any) => unknown
const rested = (callback: Callback | undefined, wait?: number): Callback | undefined =>
  callback && wait ? debounce(callback, wait) : callback

const title = ({ labelProps }: WidgetDescription) => labelProps?.title

const button = (options: WidgetDescription) =>
  h(ActionButton, {
    id: options.id,
    key: options.id,
    label: options.value,
    icon: options.iconPrefix ?? options.iconSuffix,
    text: options.text || options.link,
    href: options.link ? options.href : undefined,
    loading: options.loading,
    disabled: options.disabled,
    onPress: options.click,
  })

/** "name" is what the options of radios and checkboxes call their text. */
const named = (options: readonly Record<string, any>[] = []): FieldOption[] =>
  options.map(({ name, label = name ?? '', ...rest }) => ({ ...rest, label }))

const select = (props: WidgetDescription) =>
  h(Select, {
    border: false,
    options: props.options,
    modelValue: [props.value].flat(),
    ariaLabel: title(props),
    disabled: props.disabled,
    'onUpdate:modelValue': props.change,
    onFocus: props.focus,
    onBlur: props.blur,
  })

const numberAttrs = ({ min, max, scale, fractionDigits, allowNull = true, step, parentEle }: WidgetDescription) => ({
  min,
  max,
  scale,
  fractionDigits,
  allowNull,
  step,
  parentEle,
})

const measure = (props: WidgetDescription) => [
  h(NumberField, {
    isLength: true,
    name: props.numberKeyboardId,
    label: title(props),
    value: props.value,
    disabled: props.disabled,
    attrs: { ...numberAttrs(props), allowNull: props.allowEmpty ?? true },
    onChange: (value: number | null) => props.handler?.(value),
  }),
  props.rightIconClick && h(ActionButton, { icon: props.icon ?? 'focus', onPress: props.rightIconClick }),
]

const Label: Widget = (props, { slots }) =>
  h(LabelRow, { labelProps: props as never }, slots.content ? { default: slots.content } : undefined)
Label.inheritAttrs = false

/** The widgets by the names under which machines ask for them. */
export const widgets = {
  default: Label,
  Label,
  Divider,
  Group: widget('Group', undefined, { isWide: true }),
  Text: widget(
    'Text',
    ({ content, link, url, click }) => [
      h('span', { class: 'setting-text' }, content),
      link && h(ActionButton, { label: link, text: true, onPress: () => (click ? click() : url && openLink(url)) }),
    ],
    { needsLabel: true },
  ),
  Input: widget(
    'Input',
    (props) =>
      h(Input, {
        modelValue: props.value,
        type: props.type,
        maxlength: props.maxlength,
        placeholder: props.placeholder,
        clearable: props.clearable,
        disabled: props.disabled,
        formatter: props.formatter,
        inputAlign: 'right',
        ariaLabel: title(props),
        'onUpdate:modelValue': rested(props.update, props.debounceTime),
        onBlur: ({ target }: FocusEvent) => {
          const text = (target as HTMLInputElement).value
          if (text || props.allowEmpty !== false) props.blur?.(text)
        },
        onClear: props.clear,
      }),
    { needsLabel: true },
  ),
  Button: widget('Button', button),
  ButtonGroup: widget('ButtonGroup', ({ options = [] }) =>
    options.filter(({ hidden }: WidgetDescription) => !hidden).map(button),
  ),
  Switch: widget('Switch', (props) =>
    h(Switch, {
      modelValue: !!props.value,
      size: 'small',
      disabled: props.disabled,
      multiple: props.multiple,
      ariaLabel: title(props),
      onChange: props.change,
      onClick: props.click,
    }),
  ),
  Picker: widget(
    'Picker',
    (props) => {
      const columns: Partial<SelectOption>[] = props.columns ?? []
      const options = columns.map((column) => ({ ...column, label: column.label ?? `${column.text}` }))
      const chosen = options.find(({ value }) => value === props.value)
      return h(PickerField, {
        title: props.title ?? title(props),
        text: chosen?.label ?? '',
        options,
        value: props.value,
        disabled: props.disabled,
        onChoose: ({ value }: SelectOption) => value !== undefined && props.confirm?.(value),
      })
    },
    { needsLabel: true },
  ),
  CheckboxGroup: widget(
    'CheckboxGroup',
    (props) =>
      h(
        CheckboxGroup,
        { modelValue: props.value, direction: props.direction ?? 'horizontal', onChange: props.change },
        () =>
          named(props.options).map(({ value, label, disabled, multiple }) =>
            h(
              Checkbox,
              { key: `${value}`, name: value, size: 'small', disabled: !!disabled, multiple: !!multiple },
              () => label,
            ),
          ),
      ),
    { needsLabel: true, isWide: true },
  ),
  RadioGroup: widget(
    'RadioGroup',
    (props) =>
      h(RadioField, {
        label: title(props),
        value: props.value,
        disabled: props.disabled,
        attrs: { options: named(props.options), direction: props.direction },
        onChange: props.change,
      }),
    { needsLabel: true, isWide: true },
  ),
  SelectPad: widget('SelectPad', select),
  CascaderPad: widget('CascaderPad', select),
  InputNumber: widget(
    'InputNumber',
    (props) =>
      h(NumberField, {
        name: props.id,
        label: title(props),
        value: props.value,
        unit: props.suffix,
        disabled: props.disabled,
        attrs: { ...numberAttrs(props), prefix: props.prefix },
        onChange: props.change,
      }),
    { needsLabel: true },
  ),
  InputNumberPad: widget('InputNumberPad', measure, { needsLabel: true }),
  Slider: widget(
    'Slider',
    (props) =>
      h(
        SliderField,
        {
          name: props.id,
          isRange: props.range,
          label: title(props),
          value: props.value,
          unit: props.suffix,
          disabled: props.disabled,
          attrs: { ...numberAttrs(props), digits: props.digits ?? props.fractionDigits },
          onChange: rested(props.change, props.debounceTime),
        },
        { label: () => h(BuiltLabel, { labelProps: props.labelProps }) },
      ),
    { isWide: true, hideTitle: true },
  ),
}
