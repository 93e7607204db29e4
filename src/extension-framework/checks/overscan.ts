import { PROCESSING_TYPE, SCAN_ORDER } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'

const FILL_TYPES: string[] = [PROCESSING_TYPE.FILL_VECTOR_ENGRAVING, PROCESSING_TYPE.BITMAP_ENGRAVING]

/** The first engraved box that lies nearer to an edge than the head needs to get up to speed. */
export function findOverscanBox(ext: DeviceExt): object | undefined {
  const { elementsData, source } = ext.dataParser
  const { processDirection, accel } = source.params
  const { width: bedWidth, height: bedHeight } = ext.baseProcessingArea
  for (const { processingParams, elementConfig } of elementsData) {
    if (processingParams.processIgnore || !FILL_TYPES.includes(processingParams.processingType)) continue
    const distance = processingParams.speed ** 2 / 2 / accel
    for (const box of elementConfig) {
      const { x, y, width, height } = box
      const isNear =
        processDirection.direct === SCAN_ORDER.TOP_TO_BOTTOM
          ? y < distance || bedHeight - y - height < distance
          : x < distance || bedWidth - x - width < distance
      if (isNear) return box
    }
  }
  return undefined
}
