import { framingForm, framingPower, framingSpeed, ifConnected, type Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import type { Nl1 } from '../info'

/** Slower frames tire the eye, faster ones shake the machine; mm/s. */
const SPEED = { min: 80, max: 180 }

const framingSettings = framingForm((machine: Nl1) =>
  [framingSpeed(machine, SPEED), framingPower(machine)].map((slider) => ifConnected(machine, slider)),
)

export const SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  PreviewSettingPop: framingSettings,
}
