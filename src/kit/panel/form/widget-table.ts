import type { Component } from 'vue'
import type { FieldKind } from '../field-kinds'
import BrushField from '../widgets/BrushField.vue'
import ButtonField from '../widgets/ButtonField.vue'
import HelpField from '../widgets/HelpField.vue'
import LengthText from '../widgets/LengthText.vue'
import MaterialField from '../widgets/MaterialField.vue'
import NumberField from '../widgets/NumberField.vue'
import ParamSelect from '../widgets/ParamSelect.vue'
import RadioField from '../widgets/RadioField.vue'
import SelectField from '../widgets/SelectField.vue'
import SliderField from '../widgets/SliderField.vue'
import SwitchField from '../widgets/SwitchField.vue'
import TextField from '../widgets/TextField.vue'
import TextValue from '../widgets/TextValue.vue'

export interface WidgetKind {
  component: Component
  props?: Record<string, unknown>
  /** Takes the row's whole width and draws the label itself. */
  isWide?: boolean
  /** Waits until the taps have ended, so that a double one counts once. */
  isButton?: boolean
  /** Shows the unit with its value, so that the label need not. */
  hasUnit?: boolean
}

const number: WidgetKind = { component: NumberField, hasUnit: true }
const length: WidgetKind = { ...number, props: { isLength: true } }
const select: WidgetKind = { component: SelectField }
const text: WidgetKind = { component: TextValue }

const KINDS: Record<FieldKind, WidgetKind> = {
  text,
  textTips: text,
  button: { component: ButtonField, isButton: true },
  input: number,
  number,
  inputCell: { component: TextField },
  unitInput: length,
  unitInputText: length,
  unitNumber: { component: LengthText },
  select,
  inlineSelect: select,
  taskSelect: select,
  selectOption: { component: BrushField },
  paramSelect: { component: ParamSelect },
  material: { component: MaterialField },
  switch: { component: SwitchField },
  switchCoord: { component: SwitchField },
  radioGroup: { component: RadioField },
  slider: { component: SliderField, isWide: true, hasUnit: true },
  sliderRange: { component: SliderField, props: { isRange: true }, isWide: true, hasUnit: true },
  popover: { component: HelpField },
}

/** Packages may name kinds that are not known here; these draw nothing. */
export const fieldKind = (widget?: FieldKind): WidgetKind | undefined => widget && KINDS[widget]
