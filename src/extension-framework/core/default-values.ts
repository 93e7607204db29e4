/*
 * Looks through the elements of the calculated job for the first whose decisive value still equals
 * the model's default. The answer names the text to show, the value and the element ids; empty
 * tips mean that nothing was found. Which value decides depends on the processing type.
 */
import { isEqual } from 'es-toolkit'
import { PROCESSING_TYPE as TYPE } from '@/common/enums'
import type { DeviceExt } from './device-ext'

const SKIPPED: string[] = [TYPE.BRUSH_PAINTING_BLOCK, TYPE.BRUSH_PAINTING_LINE, TYPE.INK_PRINT]
const PRESSED: string[] = [TYPE.ACTIVE_PRESS, TYPE.ACTIVE_PRESS_FILL]
const CUT: string[] = [TYPE.ACTIVE_KNIFE_CUT, TYPE.ACTIVE_DISC_PRESS, ...PRESSED]

const tip = (kind: string) => `device.process.before_process_default_data_${kind}_tips`

function keyParameter(type: string, defaults: Record<string, unknown>): string {
  if (CUT.includes(type)) return 'cutValue'
  // Knife models differ in the field they use, so the one present in the defaults is taken.
  if (type === TYPE.KNIFE_CUTTING) return 'cutValue' in defaults ? 'cutValue' : 'cutPressure'
  return 'power'
}

/** Finds elements whose power or cutting depth nobody has set. */
export function findDefaultElement(ext: DeviceExt): { tips: string; data: unknown; ids?: string[] } {
  const { elementDataValues, dataSource, dataParser } = ext
  const table = typeof elementDataValues === 'function' ? elementDataValues() : elementDataValues
  const onPrinter = dataSource?.currentModeData?.mode === 'PRINTER_KNIFE_CUT'
  for (const { processingParams, elementConfig = [] } of dataParser?.elementsData ?? []) {
    const ids: string[] = elementConfig.map(({ id }: { id: string }) => id)
    const { processingType, powerMinMaxRange } = processingParams
    if (SKIPPED.includes(processingType) || (onPrinter && processingType === TYPE.BITMAP_ENGRAVING)) continue
    const defaults = table?.[processingType] ?? {}
    if (processingType === TYPE.BITMAP_ENGRAVING && powerMinMaxRange) {
      // Ranges are compared by content, and [10, 80] is shown as '10~80'. If they differ, the
      // element's plain power is still compared below.
      if (isEqual(powerMinMaxRange, defaults.powerMinMaxRange))
        return { tips: tip('power'), data: powerMinMaxRange.join('~'), ids }
    }
    const key = keyParameter(processingType, defaults)
    // A value missing on the element is no match, even if the default is missing too.
    if (processingParams[key] === undefined || processingParams[key] !== defaults[key]) continue
    const kind = key === 'power' ? 'power' : PRESSED.includes(processingType) ? 'pressure' : 'cut'
    return { tips: tip(kind), data: processingParams[key], ids }
  }
  return { tips: '', data: '' }
}
