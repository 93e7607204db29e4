import { framingForm, framingSpeed, type Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'

/** A frame is shown by the red cross: there is no power to choose. */
const framingSettings = framingForm((machine) => [framingSpeed(machine)])

export const SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  PreviewSettingPop: framingSettings,
}
