import { commonScreens } from '../../core/common-screens'
import JobPage from './JobPage.vue'
import WalkBorderSettingBtn from './phone/WalkBorderSettingBtn.vue'

Object.assign(commonScreens, { ProcessIndexView: JobPage, WalkBorderSettingBtn })

export { JobPage, WalkBorderSettingBtn }
export { default as PadProcessPage } from './pad/PadProcessPage.vue'
export { default as PhoneProcessPage } from './phone/PhoneProcessPage.vue'
export { default as ProcessCard } from './phone/ProcessCard.vue'
export { framingLoading, framingTip, toggleFraming, type FramingOptions, type FramingTip } from './framing'
export type { AnyExt, PhoneProcessPageConfig, ProcessPageConfig } from './page-config'
export { PROCESS_STATUS, type JobStep } from './steps'
