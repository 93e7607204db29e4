/*
 * Decides which component draws a setting of a given type, and how its row is laid out.
 * `settingKind` looks the type up in `KINDS` and falls back to the text field, so a type unknown
 * to the table still gets a row. Several types share one entry, and some components are the
 * panel's own fields, so a change to one of those reaches the panel too.
 */
import { Divider } from '../../components'
import type { WidgetKind } from '../../panel/form/widget-table'
import RadioField from '../../panel/widgets/RadioField.vue'
import SelectField from '../../panel/widgets/SelectField.vue'
import SliderField from '../../panel/widgets/SliderField.vue'
import SwitchField from '../../panel/widgets/SwitchField.vue'
import type { SettingType } from '../setting-kinds'
import ButtonSetting from '../widgets/ButtonSetting.vue'
import CheckSetting from '../widgets/CheckSetting.vue'
import GearSetting from '../widgets/GearSetting.vue'
import IconSetting from '../widgets/IconSetting.vue'
import LifeSetting from '../widgets/LifeSetting.vue'
import NameSetting from '../widgets/NameSetting.vue'
import NoticeSetting from '../widgets/NoticeSetting.vue'
import NumberSetting from '../widgets/NumberSetting.vue'
import PartInfo from '../widgets/PartInfo.vue'
import SegmentSetting from '../widgets/SegmentSetting.vue'
import TextSetting from '../widgets/TextSetting.vue'
import UploadSetting from '../widgets/UploadSetting.vue'

interface SettingKind extends WidgetKind {
  /** Says itself what it is. */
  hidesLabel?: boolean
}

/**
 * Serves the `input` type and is also the fallback of `settingKind`.
 */
const input: SettingKind = { component: NameSetting }
const select: SettingKind = { component: SelectField }
/**
 * The component gets attributes of two shapes: those of one button, or a list of buttons in
 * `options`.
 */
const buttons: SettingKind = { component: ButtonSetting }
const segments: SettingKind = { component: SegmentSetting, isWide: true }
const onOff: SettingKind = { component: SwitchField }

/**
 * The `Record` type makes a missing entry a compile error, so a type added to `SettingKinds` needs
 * a line here. `group` is left out because `settingRows` splits a group into its children, which
 * are then the controls of the row.
 */
const KINDS: Record<Exclude<SettingType, 'group'>, SettingKind> = {
  input,
  text: { component: TextSetting },
  number: { component: NumberSetting, hasUnit: true },
  checkbox: { component: CheckSetting },
  checkboxGroup: { component: CheckSetting, isWide: true },
  select,
  picker: select,
  radioGroup: { component: RadioField, isWide: true },
  switch: onOff,
  imageSwitch: onOff,
  selectGroup: segments,
  tabs: segments,
  gearSlider: { component: GearSetting, isWide: true },
  sliderTips: { component: SliderField, isWide: true, hidesLabel: true, hasUnit: true },
  button: buttons,
  buttonGroup: buttons,
  upload: { component: UploadSetting },
  noticeEllipsis: { component: NoticeSetting, isWide: true, hidesLabel: true },
  partInfo: { component: PartInfo, isWide: true, hidesLabel: true },
  cartridgeLife: { component: LifeSetting, isWide: true, hidesLabel: true },
  icon: { component: IconSetting },
  divider: { component: Divider, isWide: true, hidesLabel: true },
}

/** Every type that is not known is a field for text. */
export const settingKind = (type: string): SettingKind => (KINDS as Partial<Record<string, SettingKind>>)[type] ?? input
