import { openWizard } from '@lathmere/framework'
import { mountDialog } from '@lathmere/kit'
import { defineAsyncComponent } from 'vue'
import type { Vr3 } from '../../info'

export const CalibrationWizard = defineAsyncComponent(() => import('./CalibrationWizard.vue'))
const notice = defineAsyncComponent(() => import('./CalibrationNotice.vue'))

/** Tells what the calibration is good for, and opens it when the user wants to begin. */
export function openCalibration(machine: Vr3): void {
  const isFirst = machine.info.secondOffsetFlag === false
  mountDialog(notice, {
    machine,
    isFirst,
    onStart: () => openWizard(machine, CalibrationWizard, '/light-calibration'),
  })
}
