import type { WizardStep } from '@lathmere/framework'
import { CALIBRATION_PICTURES as PICTURES } from './pictures'

const step = (picture: string | undefined, summary: readonly string[], note?: string): WizardStep => ({
  picture,
  summary,
  note,
})

/** Steps at which more happens than that the user reads and goes on. */
export const PAPER_STEP = 0
export const PATTERN_STEP = 1
export const OFFSETS_STEP = 2
export const SPOTS_STEP = 3

export const calibrationSteps = (onPad: boolean): readonly WizardStep[] => [
  step(
    PICTURES.paper,
    ['device.qx402.red_blue_text.calibration_1_1', 'device.qx402.red_blue_text.calibration_1_2'],
    'device.qx402.red_blue_text.calibration_1_note',
  ),
  step(PICTURES.engrave, ['device.qx402.red_blue_text.calibration_2_1']),
  step(
    undefined,
    onPad
      ? ['device.qx402.red_blue_text.calibration_3_1', 'device.qx402.red_blue_text.calibration_3_2']
      : ['device.qx402.red_blue_text.calibration_3_2_mobile', 'device.qx402.red_blue_text.calibration_3_3'],
  ),
  step(PICTURES.spots, [
    'device.qx402.red_blue_text.calibration_4_1',
    'device.qx402.red_blue_text.calibration_4_2',
    'device.qx402.red_blue_text.calibration_4_3',
    'device.qx402.red_blue_text.calibration_4_4',
  ]),
  step(PICTURES.key, ['device.qx402.red_blue_text.calibration_5_1']),
  step(
    PICTURES.loosen,
    ['device.qx402.red_blue_text.calibration_6_1'],
    'device.qx402.red_blue_text.calibration_6_note',
  ),
  step(PICTURES.align, ['device.qx402.red_blue_text.calibration_7_1'], 'device.qx402.red_blue_text.calibration_7_note'),
  step(PICTURES.fix, ['device.qx402.red_blue_text.calibration_8_1']),
]
