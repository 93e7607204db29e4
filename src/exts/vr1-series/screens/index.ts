import type { Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { framingSettings } from './framing-settings'

export const VR1_SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  ProcessingDataForm: defineAsyncComponent(() => import('../../vr/screens/ProcessingDataForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  ExtenderWizard: defineAsyncComponent(() => import('../extender/ExtenderWizard.vue')),
}
