import {
  BITMAP_MODE,
  BITMAP_SCAN_MODE,
  BREAK_POINT_MODE,
  FILL_PLANNING,
  IMAGE_TYPE,
  PATH_PLANNING,
  PROCESS_PATH,
  PROCESSING_TYPE as TYPE,
  SAFETY_USE_NORM,
  SCAN_DIRECTION,
} from '@/common/enums'
import type { PageForm, ElementValues } from '../job/values'
import type { ModeOption, SpeedLimit, TypeOption } from './model'

/** Aids by which the start of a job is found on the material. */
export const LOCATE_MODE = { RED_CROSS: 0, LOW_LIGHT: 1, RED_DOT: 2 } as const

/** Watts of the laser heads that the user can change; 0 is a head that the machine does not recognise. */
export const LASER_POWER = { ZERO: 0, TWO: 2, FIVE: 5, TEN: 10, TWENTY: 20, FORTY: 40 } as const

/** Below each model's place on the maker's site. */
export const SUPPORT_PAGES = {
  /** How to get out of an alarm. */
  faqUrl: 'troubleshooting',
  /** Heads that are not recognised. */
  laserFaq: 'laser-module',
  guide: 'guide',
  updateLog: 'release-notes',
  /** The same for all models; one that leaves its name empty does not show it. */
  safety: SAFETY_USE_NORM,
}

/** A mode, with the key of its text and a part of its icon's name. */
export const modeOption = (value: string, label: string, icon: string): ModeOption => ({
  value,
  label,
  icon: `new-device-group-${icon}-unselected`,
})

/** A mode that a model knows, but in which nobody can work yet. */
export const closedMode = (...about: Parameters<typeof modeOption>): ModeOption => ({
  ...modeOption(...about),
  isUnavailable: true,
  lacksJobs: true,
})

const ENGRAVING = { color: 0xfa9228, fillColor: '#f9932b' }
const CUTTING = { color: 0x9926ff, fillColor: '#9928ff' }
/** The colours of blades, presses, pens and ink. */
export const TOOL_COLORS = { color: 0x27a0f3, fillColor: '#27a0f3' }

type TypeRow = readonly [value: string, label: string, isFill: boolean, colors: typeof ENGRAVING, imageType?: string]
const LASER_TYPES: readonly TypeRow[] = [
  [TYPE.VECTOR_ENGRAVING, 'device.processing_type.line_engrave', false, ENGRAVING],
  [TYPE.FILL_VECTOR_ENGRAVING, 'device.processing_type.fill_engrave', true, ENGRAVING],
  [TYPE.VECTOR_CUTTING, 'device.processing_type.line_cut', false, CUTTING],
  [TYPE.BITMAP_ENGRAVING, 'device.processing_type.engrave', true, ENGRAVING, IMAGE_TYPE.BITMAP],
]

/** Types of a laser for lines, shapes and pictures, by the modes in which it can engrave and cut. */
export const laserTypes = (
  modes: Readonly<Record<'engraving' | 'cutting', readonly string[]>>,
  own: Readonly<Record<string, Partial<TypeOption>>> = {},
): TypeOption[] =>
  LASER_TYPES.map(([value, label, isFill, colors, imageType = IMAGE_TYPE.VECTOR]) => ({
    value,
    label,
    isFill,
    ...colors,
    imageType,
    modes: modes[value === TYPE.VECTOR_CUTTING ? 'cutting' : 'engraving'],
    ...own[value],
  }))

const FORM = {
  material: 0,
  thickness: null,
  perimeter: null,
  diameter: null,
  fillPlanning: FILL_PLANNING.SEPARATE,
} satisfies PageForm

/** Values that the form of a mode on a bed starts with. */
export const planeForm = (own: PageForm = {}): PageForm => ({
  ...FORM,
  isProcessByLayer: false,
  pathPlanning: PATH_PLANNING.AUTO,
  scanDirection: SCAN_DIRECTION.TOP_TO_BOTTOM,
  ...own,
})

/** Default values of a page whose material turns or is fed. */
export const movedForm = (own: PageForm = {}): PageForm => ({
  ...FORM,
  processPath: PROCESS_PATH.AUTO,
  pathPlanning: PATH_PLANNING.NO_SUPPORT,
  ...own,
})

export const KERF = { enableKerf: false, kerfDistance: 0 } satisfies ElementValues
/** Gaps that hold a cut-out piece. */
export const BREAK_POINTS = {
  enableBreakPoint: false,
  breakPointSize: 0.5,
  breakPointCount: 2,
  breakPointMode: BREAK_POINT_MODE.COUNT,
  breakPointDistance: 100,
  breakPointPower: 0,
} satisfies ElementValues

const PICTURE = { speed: 80, density: 100, bitmapScanMode: BITMAP_SCAN_MODE.Z_MODE } satisfies ElementValues
/** Percent, mm/s, lines a centimetre and millimetres. */
const LASER_ELEMENTS: Readonly<Record<string, ElementValues>> = {
  [TYPE.VECTOR_CUTTING]: { speed: 16 },
  [TYPE.VECTOR_ENGRAVING]: { speed: 20 },
  [TYPE.FILL_VECTOR_ENGRAVING]: PICTURE,
  [TYPE.BITMAP_ENGRAVING]: { ...PICTURE, bitmapMode: BITMAP_MODE.Grayscale },
}

/** Values that an element starts with in each processing type of a laser: a model's own for all, and for some. */
export const laserElements = (forAll: ElementValues = {}, own: Readonly<Record<string, ElementValues>> = {}) =>
  Object.fromEntries(
    Object.entries(LASER_ELEMENTS).map(([type, values]) => [
      type,
      { power: 1, repeat: 1, ...values, ...forAll, ...own[type] },
    ]),
  )

/** The speeds of processing types in mm/s: the fastest, or the slowest and the fastest. */
export const speedLimits = (
  limits: Readonly<Record<string, number | readonly [min: number, max: number]>>,
  more: Partial<SpeedLimit> = {},
): SpeedLimit[] =>
  Object.entries(limits).map(([type, limit]) => {
    const [min, max] = typeof limit === 'number' ? [1, limit] : limit
    return { type, min, max, ...more }
  })
