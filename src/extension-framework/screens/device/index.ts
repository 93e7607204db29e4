import { commonScreens } from '../../core/common-screens'
import DeviceDetail from './DeviceDetail.vue'

export type { SettingEntry } from './entries'
export { default as MachineSettings } from './MachineSettings.vue'

Object.assign(commonScreens, { DeviceDetail })
