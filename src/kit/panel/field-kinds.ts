import type { HelpContent } from './widgets/help'
import type { ParamSources } from './widgets/param-choices'

export interface FieldOption {
  /** A message key or a text. */
  label: string | number
  value?: unknown
  /** "disable" offers the option no longer, but still names it. */
  status?: string
  disabled?: boolean
  icon?: string
  color?: string
  /** A line that explains it. */
  desc?: string
  /** Tasks say whether they are done. */
  isDone?: boolean
  children?: FieldOption[]
  /** A sign beside the option that explains it. */
  popoverProps?: { icon?: string; click?: () => void }
}

/** A pen, or with `children` a group of them. */
export interface PenFieldOption extends FieldOption {
  key?: string
  /** The maker's own, whose name is a message key. */
  office?: boolean
  colorName?: string
  brushColor?: string
  colorGroup?: readonly { color: string }[]
  children?: PenFieldOption[]
}

/** Attributes of every field. */
export interface CommonAttrs {
  label?: string
  value?: any
  /** Stands for a value that the form lacks. */
  defaultValue?: unknown
  disabled?: boolean
  /** The value stands for several that differ. */
  multiState?: boolean
  /** Why it can't be changed now: whoever touches it is told this text. */
  refusal?: string
  /** Hears of changes in place of the form's owner, without the field's name. */
  handler?: (...details: any[]) => unknown
}

export interface TextAttrs extends CommonAttrs {
  format?: (value: any) => string
  textClassName?: string
  /** Text of a link after the value, and its address. */
  link?: string
  url?: string
}

export interface ButtonAttrs extends CommonAttrs {
  title?: string
  icon?: string
  loading?: boolean
  btnClassName?: string
  /** "a" opens `href`. */
  tag?: string
  href?: string
}

export interface NumberAttrs extends CommonAttrs {
  min?: number
  max?: number
  step?: number
  digits?: number
  fractionDigits?: number
  scale?: number
  unit?: string
  prefix?: string
  suffix?: string
  allowNull?: boolean
  allowEmpty?: boolean
  /** An emptied field takes its least value. */
  emptied?: 'min'
  /** A number that drives something is told also when it stays the same. */
  tellsAlways?: boolean
  /** Beside this element pads show the keyboard. */
  parentEle?: string
  extraKey?: string | string[]
}

export type SliderAttrs = Omit<NumberAttrs, 'prefix' | 'allowNull' | 'allowEmpty' | 'emptied' | 'tellsAlways'>

export interface NameAttrs extends CommonAttrs {
  maxlength?: number
}

export interface LengthTextAttrs extends CommonAttrs {
  prefix?: string
  hideUnit?: boolean
}

export interface SelectAttrs extends CommonAttrs {
  options?: FieldOption[]
  /** The labels are texts, even those with a point. */
  ignoreTranslate?: boolean
}

export interface PenAttrs extends CommonAttrs {
  options?: PenFieldOption[]
  onShowBrushModal?: () => void
}

export interface ParamAttrs extends CommonAttrs, Omit<ParamSources, 'material' | 'saved'> {
  material?: number
  planType?: string | null
}

export interface MaterialAttrs extends CommonAttrs {
  processTypes?: readonly string[]
  /** Watts of the machine's laser. */
  power?: number | readonly number[]
}

export interface SwitchAttrs extends CommonAttrs {
  hideSwitch?: boolean
}

export interface RadioAttrs extends CommonAttrs {
  options?: FieldOption[]
  radioDir?: string
  direction?: string
}

export interface HelpAttrs extends CommonAttrs {
  content?: HelpContent
  /** Whether a picture explains the field, too. */
  hasImage?: boolean
  unitExtra?: boolean | string
  /** What opens the help: a sign, or a button or a text with this label. */
  triggerSlot?: { type?: 'button' | 'text'; label?: string; icon?: string; props?: object }
}

/** The kinds of fields, each with its own attributes. */
export interface FieldKinds {
  text: TextAttrs
  textTips: TextAttrs
  button: ButtonAttrs
  input: NumberAttrs
  number: NumberAttrs
  inputCell: NameAttrs
  unitInput: NumberAttrs
  unitInputText: NumberAttrs
  unitNumber: LengthTextAttrs
  select: SelectAttrs
  inlineSelect: SelectAttrs
  taskSelect: SelectAttrs
  selectOption: PenAttrs
  paramSelect: ParamAttrs
  material: MaterialAttrs
  switch: SwitchAttrs
  switchCoord: SwitchAttrs
  radioGroup: RadioAttrs
  slider: SliderAttrs
  sliderRange: SliderAttrs
  popover: HelpAttrs
}
export type FieldKind = keyof FieldKinds
/** What a field of any kind may have. */
export type FieldAttrs = AnyAttrs<FieldKinds>

/** Names and values of what one or another member of a union has. */
type NameIn<Union> = Union extends unknown ? keyof Union : never
type ValueIn<Union, Name> = Union extends unknown ? (Name extends keyof Union ? Union[Name] : never) : never

/** The attributes of all kinds, for code that doesn't know the kind. */
export type AnyAttrs<Kinds> = {
  [Name in NameIn<Kinds[keyof Kinds]>]?: ValueIn<Kinds[keyof Kinds], Name>
}

/** The attributes of one kind. Those that only others have can be read, but not set. */
export type AttrsOf<Kinds, Kind extends keyof Kinds> = Kinds[Kind] & {
  [Name in Exclude<NameIn<Kinds[keyof Kinds]>, keyof Kinds[Kind]>]?: undefined
}
