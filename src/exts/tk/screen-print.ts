import { PROCESSING_MODE, type CanvasMark } from '@lathmere/common'
import { LOCATE_MODE, MESH_SIZE, PRINTED_SIZE, printFrame, type Page, type PageForm } from '@lathmere/framework'
import { hasRedDot, type Tk, type TkInfo } from './info'
import type { Point, TkProcessSettings } from './process-settings'

/**
 * Key of the screens' origins in the browser's storage and in the machine's info.
 */
export const ORIGINS = 'ORIGIN_CALIBRATION_DATA'

function readOrigins(): Record<string, Point> | undefined {
  try {
    return JSON.parse(localStorage.getItem(ORIGINS) ?? 'null') ?? undefined
  } catch {
    return undefined
  }
}

const meshSizeOf = ({ meshSize = MESH_SIZE.MESH_SIZE_BIG }: PageForm): number => meshSize

/** The name under which the origin of a screen is kept. */
export const originKey = ({ snCode, power, gMode }: TkInfo, form: PageForm): string =>
  [snCode, power, gMode, meshSizeOf(form)].join('')

/** The point that the beam reaches, from the one that was aimed at. */
export function reachedPoint(info: TkInfo, { powerMapOffset }: TkProcessSettings, { x, y }: Point): Point {
  const { gMode, power, redCrossOffsetX, redCrossOffsetY } = info
  if (gMode === LOCATE_MODE.LOW_LIGHT) return { x, y }
  const head = powerMapOffset[String(power)] ?? { x: 0, y: 0 }
  const cross = hasRedDot(info) ? { x: 0, y: 0 } : { x: redCrossOffsetX, y: redCrossOffsetY }
  return { x: x - head.x - cross.x, y: y - head.y - cross.y }
}

/** The part of the screen that prints, once it is known where the screen lies. */
export function printArea(info: TkInfo, { mode, form }: Page): readonly CanvasMark[] {
  const origin = mode === PROCESSING_MODE.SCREEN_PRINT ? info[ORIGINS]?.[originKey(info, form)] : undefined
  return origin ? printFrame(origin, PRINTED_SIZE[meshSizeOf(form)]) : []
}

/** Reactions of the machines that hold a printing screen. */
export const screenPrint = {
  connected(machine: Tk): void {
    const origins = readOrigins()
    if (origins) machine.update({ [ORIGINS]: origins })
  },
}
