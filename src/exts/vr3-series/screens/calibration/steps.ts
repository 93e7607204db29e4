import type { WizardStep } from '@lathmere/framework'
import { CALIBRATION_PICTURES as PICTURES } from './pictures'

export const text = (name: string): string => `device.qx402.red_blue_text.${name}`

const step = (picture: string | undefined, texts: readonly string[], note?: string): WizardStep => ({
  picture,
  summary: texts.map((name) => text(`calibration_${name}`)),
  note: note && text(`calibration_${note}`),
})

/** Steps at which more happens than that the user reads and goes on. */
export const PAPER = 0
export const PATTERN = 1
export const OFFSETS = 2
export const SPOTS = 3

export const calibrationSteps = (onPad: boolean): readonly WizardStep[] => [
  step(PICTURES.paper, ['1_1', '1_2'], '1_note'),
  step(PICTURES.engrave, ['2_1']),
  step(undefined, onPad ? ['3_1', '3_2'] : ['3_2_mobile', '3_3']),
  step(PICTURES.spots, ['4_1', '4_2', '4_3', '4_4']),
  step(PICTURES.key, ['5_1']),
  step(PICTURES.loosen, ['6_1'], '6_note'),
  step(PICTURES.align, ['7_1'], '7_note'),
  step(PICTURES.fix, ['8_1']),
]
