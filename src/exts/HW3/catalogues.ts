import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { BREAK_POINTS, KERF, laserElements, laserTypes, type ModeOption, type Values } from '@lathmere/framework'
import { COMMON_MODES, CUTTING_MODES, FORMS as HW2_FORMS, HONEYCOMB } from '../hw2-series/catalogues'

export const MODES: readonly ModeOption[] = [...COMMON_MODES, HONEYCOMB]

export const TYPES = laserTypes({
  cutting: [...CUTTING_MODES, MODE.HONEYCOMB_PANEL],
  engraving: [
    ...[...CUTTING_MODES, MODE.HONEYCOMB_PANEL, MODE.LASER_CYLINDER],
    ...[MODE.CURVE_PROCESS, MODE.SCREEN_PRINT],
  ],
})

/** Pieces that look alike are looked for on the panel only. */
const withoutLikeness = ({ matchThresh: _, ...form }: Values): Values => form

export const FORMS: Readonly<Record<string, Values>> = {
  ...Object.fromEntries(COMMON_MODES.map(({ value }) => [value, withoutLikeness(HW2_FORMS[value])])),
  [MODE.HONEYCOMB_PANEL]: HW2_FORMS[MODE.HONEYCOMB_PANEL],
}

/** The beam follows a cut into the material. */
const DROP = { cuttingDrop: false, cuttingDropValue: 1 }
export const ELEMENTS = laserElements(
  {},
  {
    [TYPE.VECTOR_CUTTING]: { ...DROP, ...BREAK_POINTS, ...KERF },
    [TYPE.VECTOR_ENGRAVING]: KERF,
    [TYPE.BITMAP_ENGRAVING]: { bitmapMode: 'Jarvis' },
  },
)
