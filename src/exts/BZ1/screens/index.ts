import { framingForm, framingSpeed, type Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import type { Bz1 } from '../info'

/** The light that shows a frame has the power that it needs. */
const framingSettings = framingForm<Bz1>((machine) => [framingSpeed(machine)])

export const BZ1_SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
}
