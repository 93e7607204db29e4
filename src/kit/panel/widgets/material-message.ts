import { TWO_LASER_PRODUCT } from '@/common/models'
import { clampNumber } from '@/common/numbers'

/** A material that a page of the material library chose, with the parameters of one of its samples. */
interface MaterialChoice {
  id: number
  processingType: string
  planType?: string
  matrix: Record<string, number>
  /** The light source that the parameters are for, on the model that has several. */
  laser: string
}

const HIGHEST: Record<string, number> = { power: 100 }

/** Reads the parameters of a sample that came from outside, as far as they are numbers that a machine can take. */
export function readSampleValues(given: object = {}): Record<string, number> {
  const values = Object.entries(given).map(([key, value]) => [key, Number(value)] as const)
  return Object.fromEntries(
    values
      .filter(([, value]) => Number.isFinite(value))
      .map(([key, value]) => [key, clampNumber(value, { min: 0, max: HIGHEST[key] })]),
  )
}

/** Undefined for any other message, and for pages that may not choose. */
export function readMaterialChoice(
  { origin, data }: Pick<MessageEvent, 'origin' | 'data'>,
  trustedOrigins: readonly string[],
): MaterialChoice | undefined {
  if (data?.action !== 'SelectMaterial' || !trustedOrigins.includes(origin) || !Number.isInteger(data.id)) return
  const { id, processingType = '', planType, matrix, power, productID } = data
  return {
    id,
    processingType: `${processingType}`,
    planType,
    matrix: readSampleValues(matrix),
    laser: productID === TWO_LASER_PRODUCT ? `laser_${Number(power)}W` : '',
  }
}
