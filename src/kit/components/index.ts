// Actions and rows
export { default as Button } from './Button.vue'
export { default as Cell } from './Cell.vue'
export { default as CellGroup } from './CellGroup.vue'
export { default as Divider } from './Divider.vue'
export { default as Loading } from './Loading.vue'
export { default as SafeHtml } from './SafeHtml'
export { default as Tag } from './Tag.vue'

// Bars and notices
export { default as NoticeEllipsis } from './notice/NoticeEllipsis.vue'
export { default as Progress } from './nav/Progress.vue'
export { default as TopBar } from './nav/TopBar.vue'

// Floating views
export { default as ActionSheet, type SheetAction } from './popup/ActionSheet.vue'
export { default as Popup } from './popup/Popup.vue'
export * from './dialog'
export * from './toast'
export { default as Tooltip } from './tooltip/Tooltip.vue'

// Rows of forms
export { default as FieldLabel } from './row/FieldLabel.vue'
export { default as FieldRow } from './row/FieldRow.vue'
export { default as HelpButton } from './row/HelpButton.vue'

// Values
export { default as Checkbox } from './input/Checkbox.vue'
export { default as CheckboxGroup } from './input/CheckboxGroup.vue'
export { default as GearSlider, type Gear } from './input/GearSlider.vue'
export { default as Input } from './input/Input.vue'
export { default as NumberKeypad } from './input/NumberKeypad.vue'
export type { PickerOption, PickerResult } from './input/picker'
export { default as Picker } from './input/Picker.vue'
export { default as Radio } from './input/Radio.vue'
export { default as RadioGroup } from './input/RadioGroup.vue'
export { default as SegmentButtons, type Segment } from './input/SegmentButtons.vue'
export type { SelectOption } from './input/select-menu'
export { default as SelectMenu } from './input/SelectMenu.vue'
export { default as Slider } from './input/Slider.vue'
export { default as Switch } from './input/Switch.vue'
export * from './number'
