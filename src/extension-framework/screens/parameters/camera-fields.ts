import type { FormItem, HelpContent, NumberAttrs } from '@/kit'

export const BESIDE_FORM = '.q-form'

/** Renews the photo of the bed. */
export const CAPTURE: FormItem = {
  name: 'captureGroup',
  label: 'device.common.capture_alignment',
  type: 'group',
  inline: true,
  childs: [{ name: 'capture', widget: 'button', widgetAttrs: { label: 'device.common.refresh' } }],
}

const MEASURE: FormItem = {
  name: 'autoMeasureBtn',
  widget: 'button',
  widgetAttrs: { icon: 'new-device-auto-measure', title: 'device.common.auto_measure' },
}

/** Explains a field beside its label. */
export const withHelp = (field: FormItem, content: HelpContent): FormItem => ({
  ...field,
  labelSuffix: { widget: 'popover', widgetAttrs: { content } },
})

/** A length that the machine can measure; some have several ways to do it. */
export const measuredField = (
  name: string,
  label: string,
  max: number,
  buttons: readonly FormItem[] = [MEASURE],
  more: NumberAttrs = {},
): FormItem => ({
  name: `${name}Group`,
  label,
  type: 'group',
  inline: true,
  childs: [
    {
      name,
      widget: 'unitInput',
      inline: true,
      widgetAttrs: { min: 0, max, allowEmpty: true, parentEle: BESIDE_FORM, ...more },
    },
    ...buttons,
  ],
})
