import { commonScreens } from '../../core/common-screens'
import ProcessingSetting from './ProcessingSetting.vue'
import ProcessParameters from './ProcessParameters.vue'

export { default as DeviceValuesContainer } from './DeviceValuesContainer.vue'
export { default as ElementContainer } from './ElementContainer.vue'
export type { FieldsMap } from './field-groups'

Object.assign(commonScreens, { ProcessingSetting, ProcessParameters })
