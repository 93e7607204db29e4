import { PROCESSING_MODE as MODE, type ProcessingMode } from './enums'

/** The machine models, by the ids of their extensions. */
export const ProductType = {
  TK1: 'TK1',
  TK2: 'TK2',
  TK3R: 'TK3',
  BZ1: 'BZ1',
  NL1: 'NL1',
  LX2: 'NL3',
  HW1: 'HW1',
  HW2: 'HW2',
  VR1: 'VR1',
  QX405: 'QX405',
  VR3: 'VR3',
  QX403: 'QX403',
  QX404: 'QX404',
  QX406: 'QX406',
  QX407: 'QX407',
  HW3: 'HW3',
} as const

export const TKSeries: readonly string[] = ['TK1', 'TK2', 'TK3']
export const VR1Series: readonly string[] = ['VR1', 'QX405']
export const VR3Series: readonly string[] = ['VR3', 'QX403', 'QX404', 'QX406', 'QX407']
export const VRSeries: readonly string[] = [...VR1Series, ...VR3Series]
export const NLSeries: readonly string[] = ['NL1', 'NL3']
export const HWSeries: readonly string[] = ['HW1', 'HW2', 'HW3']

/** The modes of each model in which the user may plan the order of paths. */
export const PROCESSING_MODES_BY_MODEL: Record<string, readonly ProcessingMode[]> = {
  TK1: [MODE.LASER_PLANE, MODE.SUPER_LASER_PLANE],
  TK2: [MODE.LASER_PLANE, MODE.SUPER_LASER_PLANE, MODE.SCREEN_PRINT],
  TK3: [MODE.LASER_PLANE, MODE.SUPER_LASER_PLANE, MODE.SCREEN_PRINT],
  BZ1: [MODE.LASER_PLANE, MODE.SCREEN_PRINT],
  NL1: [MODE.LASER_PLANE, MODE.PASS_THROUGH],
  HW2: [MODE.LASER_PLANE, MODE.FREE_PLANE],
  HW1: [MODE.LASER_PLANE],
  VR1: [MODE.LASER_PLANE, MODE.FREE_PLANE],
  QX405: [MODE.LASER_PLANE, MODE.FREE_PLANE],
  VR3: [MODE.LASER_PLANE, MODE.BATCH_PROCESS, MODE.RELIEF_PROCESS],
  QX403: [MODE.LASER_PLANE, MODE.BATCH_PROCESS, MODE.RELIEF_PROCESS],
  NL3: [MODE.LASER_PLANE, MODE.SCREEN_PRINT, MODE.FREE_COMBINATION],
  HW3: [MODE.LASER_PLANE, MODE.FREE_PLANE, MODE.HONEYCOMB_PANEL],
}

export interface MachineIdentity {
  extId?: string
  snCode?: string
  power?: number | readonly number[]
}

/** The key under which a machine's extension is held: model, serial number and head power as far as they are known. */
export function buildInstanceId({ extId = '', snCode, power }: MachineIdentity): string {
  if (!extId || !snCode) return extId
  return power ? `${extId}:${snCode}:${power}` : `${extId}:${snCode}`
}
