import type { DeviceExt } from '../core/device-ext'
import type { ProcessingArea } from '../core/types'

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Hundredths of a millimetre beyond an edge are rounding, not a fault. */
const TOLERANCE = 0.01

export function isInsideArea(
  { left, top, right, bottom }: Box,
  area: ProcessingArea & { startX?: number; startY?: number },
): boolean {
  const { startX = 0, startY = 0, width, height } = area
  return (
    left >= startX - TOLERANCE &&
    top >= startY - TOLERANCE &&
    right <= startX + width + TOLERANCE &&
    bottom <= startY + height + TOLERANCE
  )
}

export const isOutOfProcessingArea = ({ ext, current }: { ext: DeviceExt; current: ProcessingArea }): boolean =>
  !isInsideArea(ext.dataParser.boundingRect, current)
