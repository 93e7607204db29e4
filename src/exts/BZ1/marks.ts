import { PROCESSING_EVENT, PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import {
  areaMask,
  headPointer,
  markedArea,
  markedShapes,
  MASK_TONES,
  MESH_SIZE,
  PRINTED_SIZE,
  printFrame,
  showsHead,
  type Page,
} from '@lathmere/framework'
import { areaOf } from './areas'
import { distanceOf, pointedBy, pointerOffset, showsCross } from './head'
import type { Bz1Info } from './info'

/**
 * Marks on the canvas: parts that the cross or the feeder does not reach, the measured part of a surface, and the
 * printing part of a screen.
 */
export function marks(info: Bz1Info, page: Page): readonly CanvasMark[] {
  const { mode, form } = page
  const { width, startY = 0 } = areaOf(mode)
  const strip = (height: number) => ({ x: 0, y: 0, width, height })
  if (mode === MODE.LASER_CONVEYOR_FEEDER) return startY ? [areaMask([strip(startY)])] : []
  const distance = distanceOf(info, page)
  const pointer = headPointer(pointedBy(info, info.place, distance), showsCross(info) ? 'cross' : 'spot')
  const { y: unreached } = pointerOffset(info, distance)
  return [
    ...(unreached > 0 ? [areaMask([strip(unreached)], MASK_TONES.hint)] : []),
    ...markedArea(info, page, areaOf(mode)),
    ...(mode === MODE.SCREEN_PRINT
      ? printFrame({ x: 0, y: 0 }, PRINTED_SIZE[form.meshSize ?? MESH_SIZE.MESH_SIZE_BIG])
      : []),
    ...markedShapes(page),
    ...(info.status !== PROCESSING_EVENT.DISCONNECT && showsHead(page) ? [pointer] : []),
  ]
}
