export { change, writeConfig } from './change'
export type { SettingEntry } from './entries'
export { default as DeviceDetail } from './DeviceDetail.vue'
export { default as MachineSettings } from './MachineSettings.vue'
