import type { AxisMark } from '@/common/canvas-marks'
import type { Page } from '../job/job'
import type { Machine } from '../machine/machine'
import type { Area } from '../machine/model'
import { markedPlace } from './marked-area'

const GRIP = { color: 0x3394ff, lineColor: 0xeeeeee }
/** The signs of lines that are moved sideways, up and down, or not at all. */
export const AXIS_SIGNS = {
  sideways: { ...GRIP, path: 'M2 12L8 5V10H16V5L22 12L16 19V14H8V19Z' },
  upAndDown: { ...GRIP, path: 'M12 2L19 8H14V16H19L12 22L5 16H10V8H5Z' },
  turning: { ...GRIP, path: 'M12 3A9 9 0 1 0 21 12H18A6 6 0 1 1 12 6V9L18 4.5L12 0Z' },
} as const

/** Under it lies the middle of a turned object. It stands where the user has left it on the page, or at its start. */
export function centralAxis(
  { customData }: Page,
  { start, ...mark }: Omit<AxisMark, 'kind' | 'position'> & { start: number },
): AxisMark {
  return { kind: 'axis', ...mark, position: customData?.axis ?? start }
}

/** Draws what the machine's model shows on the canvas for the open page. */
export function showMarks({ model, info, app: { editor } }: Machine, page: Page): void {
  editor.showMarks(model.marks?.(info, page) ?? [], (axis) => editor.keepWithPage({ axis }))
}

/**
 * What a job can use of the bed: around a turned object it begins at the axis, and a surface ends where it was
 * measured.
 */
export function areaOfJob({ model, info }: Machine, page: Page): Area {
  const area = model.area(info, page)
  const marked = markedPlace(info, page, area)
  if (marked) {
    const { x, y, width, height } = marked
    return { ...area, startX: x, startY: y, endX: x + width, endY: y + height }
  }
  const axis = model.marks?.(info, page).find((mark) => mark.kind === 'axis')
  return axis ? { ...area, [axis.isFlat ? 'startY' : 'startX']: axis.position } : area
}
