import { translate } from '../base'
import type { FieldOption } from './field-kinds'
import type { FormValues, Rule } from './types'

export const isItemVisible = (visible: Rule | undefined, values: FormValues): boolean =>
  typeof visible === 'function' ? !!visible(values) : visible !== false

export const isItemDisabled = (disabled: Rule | undefined, values: FormValues): boolean =>
  typeof disabled === 'function' ? !!disabled(values) : disabled === true

/** Texts with a point are message keys; "10W" and numbers are shown as they are. */
export const labelText = (label: unknown, ignoreTranslate?: boolean): string =>
  typeof label === 'string' && label.includes('.') && !ignoreTranslate ? translate(label) : `${label ?? ''}`

/** The options that can still be chosen. */
export const offeredOptions = (options: readonly FieldOption[] = []): FieldOption[] =>
  options.filter(({ status }) => status !== 'disable')

/** Lit for the chosen option, unlit for the others; other icons stay. */
export const stateIcon = (icon: string | undefined, isChosen: boolean): string | undefined =>
  isChosen ? icon?.replace('unselected', 'light') : icon?.replace(/light$/, 'unselected')
