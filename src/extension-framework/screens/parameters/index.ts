import { commonScreens } from '../../core/common-screens'
import PreviewSetting from './hosts/PreviewSetting.vue'
import ProcessingSetting from './hosts/ProcessingSetting.vue'
import ProcessParameters from './hosts/ProcessParameters.vue'
import WalkBorderSetting from './hosts/WalkBorderSetting.vue'

export { default as DeviceValuesContainer } from './DeviceValuesContainer.vue'
export { default as DeviceValuesContainerBase } from './DeviceValuesContainerBase.vue'
export { default as ElementContainer } from './ElementContainer.vue'
export type { FieldsMap } from './field-groups'

Object.assign(commonScreens, { PreviewSetting, ProcessingSetting, ProcessParameters, WalkBorderSetting })
