import { PROCESSING_MODE as MODE, type ProcessingMode } from '@/common/enums'

const CURVES = [MODE.CURVE_PROCESS, MODE.LASER_CONVEYOR_FEEDER]
const BATCHES = [MODE.BATCH_PROCESS, MODE.CURVE_PROCESS]
const NEWER_VR = [MODE.CONVEYOR_EXTENSION, ...BATCHES]

/** Modes that a model knows, but that cannot be chosen here. A page that is in one keeps showing it. */
const UNAVAILABLE: Record<string, readonly string[]> = {
  TK2: [MODE.SCREEN_PRINT],
  TK3: [MODE.SCREEN_PRINT],
  BZ1: CURVES,
  HW2: [...CURVES, MODE.SCREEN_PRINT, MODE.HONEYCOMB_PANEL],
  HW3: [
    ...CURVES,
    MODE.SCREEN_PRINT,
    MODE.LASER_CYLINDER_CURVED_SURFACE,
    MODE.BATCH_PROCESS,
    MODE.BATCH_PROCESS_VARIABLES,
  ],
  NL1: [MODE.PRINTER_KNIFE_CUT, MODE.SCREEN_PRINT],
  VR3: BATCHES,
  QX403: [...NEWER_VR, MODE.LASER_CYLINDER],
  QX404: NEWER_VR,
  QX406: NEWER_VR,
  QX407: NEWER_VR,
}

let areAllOpen = false

/** Lets developers try the modes that are refused. */
export const openAllModes = (isOpen: boolean): void => {
  areAllOpen = isOpen
}

export const isModeAvailable = (model: string, mode: unknown): boolean =>
  areAllOpen || !UNAVAILABLE[model]?.includes(String(mode))

const NO_MODEL: readonly string[] = [
  'PRINTER_KNIFE_CUT',
  'LASER_CONVEYOR_FEEDER',
  'CURVE_PROCESS',
  'BATCH_PROCESS',
  'BATCH_PROCESS_VARIABLES',
] satisfies ProcessingMode[]

const LACKING: Record<string, readonly ProcessingMode[]> = {
  TK1: ['SCREEN_PRINT'],
  TK2: ['SCREEN_PRINT'],
  TK3: ['SCREEN_PRINT'],
  NL1: ['SCREEN_PRINT'],
  HW2: ['HONEYCOMB_PANEL', 'SCREEN_PRINT'],
  HW3: ['SCREEN_PRINT', 'LASER_CYLINDER_CURVED_SURFACE', 'LASER_CONVEYOR_FEEDER'],
}

/** Modes that the application has no screens for, or that the model cannot work in. */
export const unSupportMode = (mode?: string, extId?: string): boolean =>
  !areAllOpen && !!mode && !!extId && (NO_MODEL.includes(mode) || !!LACKING[extId]?.includes(mode as ProcessingMode))
