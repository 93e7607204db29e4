import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import {
  BREAK_POINTS,
  closedMode,
  type ElementValues,
  isModeAvailable,
  KERF,
  laserElements,
  laserTypes,
  type ModeOption,
  type PageForm,
} from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import { COMMON_MODES, CUTTING_MODES, FORMS as HW2_FORMS, HONEYCOMB, type Hw2Form } from '../hw2-series/catalogues'

/** Work on measured surfaces, and on one batch after another, is shown only while all modes are open. */
const TRIALS = [
  closedMode(MODE.CURVE_PROCESS, 'device.mode.curve_process', 'beta'),
  closedMode(MODE.LASER_CYLINDER_CURVED_SURFACE, 'device.mode.curved_cylinder', 'beta'),
  closedMode(MODE.BATCH_PROCESS, 'device.mode.batch_process', 'beta'),
]

export const MODES: readonly ModeOption[] = [
  ...COMMON_MODES,
  { ...HONEYCOMB, icon: 'honeycomb-panel-unselected' },
  // Batches are filled on pads only.
  ...TRIALS.map((option): ModeOption => ({
    ...option,
    isFor: () => isModeAvailable(option) && (isPad() || option.value !== MODE.BATCH_PROCESS),
  })),
]

export const TYPES = laserTypes({
  cutting: [...CUTTING_MODES, MODE.HONEYCOMB_PANEL, MODE.BATCH_PROCESS],
  engraving: [
    ...CUTTING_MODES,
    MODE.HONEYCOMB_PANEL,
    MODE.BATCH_PROCESS,
    MODE.LASER_CYLINDER,
    MODE.CURVE_PROCESS,
    MODE.LASER_CYLINDER_CURVED_SURFACE,
    MODE.SCREEN_PRINT,
  ],
})

/** Pieces that look alike are looked for on the panel only. */
const withoutLikeness = ({ matchThresh: _, ...form }: Hw2Form): PageForm => form

const FORMS: Readonly<Record<string, PageForm>> = {
  ...Object.fromEntries(COMMON_MODES.map(({ value }) => [value, withoutLikeness(HW2_FORMS[value])])),
  [MODE.HONEYCOMB_PANEL]: HW2_FORMS[MODE.HONEYCOMB_PANEL],
}

/** A page keeps values for each mode that there is. */
export const formsOf = (): Readonly<Record<string, PageForm>> => ({
  ...FORMS,
  ...Object.fromEntries(
    TRIALS.filter(isModeAvailable).map(({ value }) => [value, HW2_FORMS[value] ?? HW2_FORMS[MODE.CURVE_PROCESS]]),
  ),
})

/** The beam follows a cut into the material. */
const DROP = { cuttingDrop: false, cuttingDropValue: 1 } satisfies ElementValues
export const ELEMENTS = laserElements(
  {},
  {
    [TYPE.VECTOR_CUTTING]: { ...DROP, ...BREAK_POINTS, ...KERF },
    [TYPE.VECTOR_ENGRAVING]: KERF,
    [TYPE.BITMAP_ENGRAVING]: { bitmapMode: 'Jarvis' },
  },
)
