import { FRAMING_SHAPE, framingForm, framingPower, ifConnected, type Screens } from '@lathmere/framework'
import { defineAsyncComponent } from 'vue'
import { changeFrame } from '../../vr/screens/change-frame'
import { FRAMING_SPEEDS, framingWays } from '../config'
import type { Vr3 } from '../info'
import { CalibrationWizard } from './calibration/open-calibration'

const framingSettings = framingForm(
  (machine: Vr3) => [
    ifConnected(machine, framingPower(machine)),
    ...(framingWays(machine.app.editor.page.mode).length > 1 ? [FRAMING_SHAPE] : []),
  ],
  (machine, name, value) => changeFrame(machine, { [name]: value }, FRAMING_SPEEDS),
)

export const VR3_SCREENS: Screens = {
  ProcessingModeForm: defineAsyncComponent(() => import('./ProcessingModeForm.vue')),
  ProcessingDataForm: defineAsyncComponent(() => import('../../vr/screens/ProcessingDataForm.vue')),
  WalkBorderSettings: framingSettings,
  PhoneWalkBorderSettings: framingSettings,
  LightCalibration: CalibrationWizard,
}
