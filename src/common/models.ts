import { PROCESSING_MODE as MODE, type ProcessingMode } from './enums'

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
