import type { CanvasMark } from '@/common/canvas-marks'
import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Rect } from '@/geometry'
import type { Page } from '../job/job'
import { surfaceOf } from '../job/surfaces'
import { rectPath } from '../job/svg-text'
import type { Area, MachineInfo } from '../machine/model'
import { areaMask } from './area-mask'

const SHADE = { color: 0x000000, alpha: 0.35 }
const BORDER = 0x28be44

/** Where the page's measured surface lies under the design. Around a cylinder it has no end. */
export function markedPlace(info: MachineInfo, page: Page, { offsetX = 0, offsetY = 0 }: Area): Rect | undefined {
  const surface = page.mode === MODE.CURVE_PROCESS ? surfaceOf(info, page) : undefined
  return surface && { ...surface.area, x: surface.area.x + offsetX, y: surface.area.y + offsetY }
}

/** Darkens the work area around the measured surface. */
export function markedArea(info: MachineInfo, page: Page, area: Area): readonly CanvasMark[] {
  const place = markedPlace(info, page, area)
  if (!place) return []
  const { width, height } = area
  return [
    areaMask([{ x: 0, y: 0, width, height }, place], SHADE),
    { kind: 'shape', path: rectPath(place), color: BORDER, isOutline: true },
  ]
}
