// Names of models in stored data and in the maker's cloud. All else asks a model's traits, its record or its driver.

/** Model ids of older projects, and today's. */
export const OLDER_MODEL_IDS: Readonly<Record<string, string>> = { TK5: 'BZ1', TK3R: 'TK3', 'TK3R.0': 'TK3' }

/** The product with lasers of 10 and 20 watts in one machine. Its materials name the laser, and count cuts apart. */
export const TWO_LASER_PRODUCT = 'YP209'

/** Products whose materials have a plan for each light source. */
export const LIGHT_SOURCE_PRODUCTS: readonly (string | undefined)[] = [
  'PVX1',
  'QX402',
  'QX403',
  'QX404',
  'QX405',
  'QX406',
  'QX407',
  'QX408',
]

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
