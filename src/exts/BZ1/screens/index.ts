import type { Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'

const framingSettings = defineAsyncComponent(() => import('./FramingSettings.vue'))

export const BZ1_SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  PreviewSettingPop: framingSettings,
}
