export { default as SettingForm } from './form/SettingForm.vue'
export type { SettingAttrs, SettingItem } from './types'
