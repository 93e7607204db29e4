import { PROCESSING_MODE, ROTATE_MODE } from '@/common/enums'
import type { Page } from './job'

/** Millimetres that the machine takes for one turn. */
const TURN = 128

/** Way of the turning axis for a millimetre around the object; nothing without one, or while the size is unknown. */
export function rotateMultipleOf({ mode, form }: Page, rollerMultiple?: number): number | undefined {
  const { rotaryAttachmentType = ROTATE_MODE.ROLLER, perimeter } = form
  const byPerimeter = perimeter ? -TURN / perimeter : undefined
  if (mode === PROCESSING_MODE.LASER_CONVEYOR_FEEDER) return byPerimeter
  if (mode !== PROCESSING_MODE.LASER_CYLINDER) return undefined
  return rotaryAttachmentType === ROTATE_MODE.ROLLER ? rollerMultiple || 0.6 : byPerimeter
}
