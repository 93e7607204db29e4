import type { Component } from 'vue'

/** Properties of a keyboard's number field; forms may add further ones of `InputNumber`. */
export interface NumberInputAttrs {
  min?: number
  max?: number
  step?: number
  scale?: number
  fractionDigits?: number
  allowNull?: boolean
  /** The unit after the number. With "in" the range is shown in inches too. */
  unit?: string
  label?: string
  disabled?: boolean
  showValRange?: boolean
  valueWidth?: string
  keyboardAttrs?: { extraKey?: string | string[] }
  onChange?: (value: number | null, id?: string) => void
  [property: string]: unknown
}

/** One entry above the keys: a number field, an icon, or a component of the caller. */
export interface NumberInput {
  id?: string
  type?: 'number' | 'component' | 'icon'
  /** Replaced by each value that the field takes over. */
  value?: number | string | null
  attrs?: NumberInputAttrs
  keyboardAttrs?: { extraKey?: string | string[]; [property: string]: unknown }
  /** The component, or the name of the icon. */
  cmp?: Component | string
}

/** Copies that can be edited without changing the caller's inputs, with the fields' usual limits. */
export const editableInputs = (inputs: readonly NumberInput[], showMinus?: boolean): NumberInput[] =>
  inputs.map((input) => ({
    ...input,
    attrs: { min: showMinus ? undefined : 0, allowNull: true, ...input.attrs },
    keyboardAttrs: showMinus ? { extraKey: ['-', '.'], ...input.keyboardAttrs } : input.keyboardAttrs,
  }))
