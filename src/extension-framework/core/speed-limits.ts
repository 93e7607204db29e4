import { PROCESSING_TYPE, ROTATE_MODE } from '@/common/enums'
import type { SpeedLimit } from './types'

type Values = Record<string, any>

/** The row of the model's speed table that holds for an element. */
export function speedLimitOf(
  table: Record<string, SpeedLimit[]>,
  power: unknown,
  { mode, rotaryAttachmentType }: Values,
  { processingType }: Values,
): SpeedLimit | undefined {
  const rows = table[mode]
  if (!rows) return Object.values(table)[0]?.[0]
  const ofType = rows.filter(({ type }) => type === processingType)
  const ofAttachment = rotaryAttachmentType ? ofType.filter((row) => row[rotaryAttachmentType]) : []
  const candidates = ofAttachment.length ? ofAttachment : ofType
  const ofPower = typeof power === 'number' && power > 0 ? candidates.filter((row) => row.power?.includes(power)) : []
  return ofPower[0] ?? ofAttachment[0] ?? ofType[0]
}

const ROLLER_LIMIT = 25
const CATCH_LIMIT = 120

/** On a rotary attachment the turning axis sets the pace. */
export function speedScopeOf(
  limit: SpeedLimit | undefined,
  { rotaryAttachmentType, diameter }: Values,
  element: Values,
) {
  const { min = 1, max = 1 } = limit ?? {}
  if (element.processingType !== PROCESSING_TYPE.VECTOR_ENGRAVING) return { min, max }
  if (rotaryAttachmentType === ROTATE_MODE.ROLLER) return { min, max: ROLLER_LIMIT }
  if (rotaryAttachmentType === ROTATE_MODE.CATCH)
    return { min, max: diameter < 32 ? Math.round(1.17 * Math.PI * diameter) : CATCH_LIMIT }
  return { min, max }
}
