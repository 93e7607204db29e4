import type {
  AnyAttrs,
  CommonAttrs,
  NumberAttrs,
  RadioAttrs,
  SelectAttrs,
  SliderAttrs,
  SwitchAttrs,
} from '../panel/field-kinds'
import type { Gear } from '../components'

/** Attributes of every setting. */
interface SettingBase extends CommonAttrs {
  /** Names the setting inside its group. */
  prefix?: string
  onUpdateValue?: (value: any) => unknown
  /** Milliseconds for which a value rests before it is handed on. */
  debounceTime?: number
}

export interface InputAttrs extends SettingBase {
  inputType?: string
  maxlength?: number
  placeholder?: string
  suffix?: string
  clearable?: boolean
  allowEmpty?: boolean
  formatter?: (text: string) => string
  onBlur?: (text: string) => unknown
  /** Hears of each change of a text; of two that come while one is taken over, only of the last. */
  onInput?: (text: string) => unknown
  onClear?: () => unknown
}

export interface TextSettingAttrs extends SettingBase {
  suffix?: string
  tipColor?: string
}

export interface NumberSettingAttrs extends SettingBase, NumberAttrs {
  /** A number in millimetres, shown in the user's unit of length. */
  isLength?: boolean
  /** A button beside the number, such as one that measures it. */
  action?: { icon: string; onClick: () => unknown }
}

export interface SliderSettingAttrs extends SettingBase, SliderAttrs {
  /** A slider with two ends. */
  isRange?: boolean
  /** Hears of the slider while it is dragged. */
  onSlide?: (value: any) => unknown
}

export interface CheckAttrs extends SettingBase, SelectAttrs {
  spaceProps?: { vertical?: boolean }
}

export interface GearAttrs extends SettingBase {
  options?: Gear[]
  min?: number
  max?: number
  scale?: number
  fractionDigits?: number
}

export interface ButtonSettingAttrs extends SettingBase {
  icon?: string
  /** Draws the button as a link. */
  text?: boolean
  href?: string
  loading?: boolean
  onClick?: () => unknown
}

/** One button of a group. */
export interface ButtonOption {
  id: string
  label?: string
  hidden?: boolean
  icon?: string
  attrs?: ButtonSettingAttrs
}

export interface ButtonGroupAttrs extends SettingBase {
  options?: ButtonOption[]
}

export interface UploadAttrs extends SettingBase {
  accept?: string
  multiple?: boolean
  buttonProps?: { icon?: string; attrs?: object }
}

export interface NoticeAttrs extends SettingBase {
  content?: string
  tipIconName?: string
  tipBackgroundColor?: string
}

export interface PartAttrs extends SettingBase {
  partInfo?: { connectedStatus?: string; partName?: string; cover?: string }
  deletePart?: () => unknown
}

export interface IconAttrs extends SettingBase {
  icon?: string
  iconColor?: string
  onClick?: () => unknown
}

/** The types of settings, each with its own attributes. */
export interface SettingKinds {
  /** A row of several settings, which are its children. */
  group: SettingBase
  input: InputAttrs
  text: TextSettingAttrs
  number: NumberSettingAttrs
  checkbox: CheckAttrs
  checkboxGroup: CheckAttrs
  select: SettingBase & SelectAttrs
  picker: SettingBase & SelectAttrs
  radioGroup: SettingBase & RadioAttrs
  switch: SettingBase & SwitchAttrs
  imageSwitch: SettingBase & SwitchAttrs
  selectGroup: SettingBase & SelectAttrs
  tabs: SettingBase & SelectAttrs
  gearSlider: GearAttrs
  sliderTips: SliderSettingAttrs
  button: ButtonSettingAttrs
  buttonGroup: ButtonGroupAttrs
  upload: UploadAttrs
  noticeEllipsis: NoticeAttrs
  partInfo: PartAttrs
  cartridgeLife: SettingBase
  icon: IconAttrs
  divider: SettingBase
}
export type SettingType = keyof SettingKinds
/** Attributes of a setting whose type isn't known. */
export type SettingAttrs = AnyAttrs<SettingKinds>
