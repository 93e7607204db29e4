import { BED_SIZE, PROCESSING_EVENT, PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import {
  areaMask,
  headPointer,
  markedShapes,
  MESH_SIZE,
  PRINTED_SIZE,
  printFrame,
  showsHead,
  type Page,
} from '@lathmere/framework'
import { areaOf } from './areas'
import type { Nl3Info } from './info'

/** Place of the part of a mounted screen that prints (mm). */
const SCREEN = { x: 32, y: 41.4 }

/**
 * Marks on the canvas: parts that the page's tools don't reach, the printing part of a screen, marked shapes, and the
 * red cross.
 */
export function marks(info: Nl3Info, page: Page): readonly CanvasMark[] {
  const { startX: x, startY: y = 0, endX = 0, endY = 0 } = areaOf(page)
  const { place, status } = info
  const isThere = place && status !== PROCESSING_EVENT.DISCONNECT
  return [
    ...(x
      ? [
          areaMask([
            { x: 0, y: 0, ...BED_SIZE },
            { x, y, width: endX - x, height: endY - y },
          ]),
        ]
      : []),
    ...(page.mode === MODE.SCREEN_PRINT ? printFrame(SCREEN, PRINTED_SIZE[MESH_SIZE.MESH_SIZE_SMALL]) : []),
    ...(page.mode === MODE.LASER_CYLINDER ? [] : markedShapes(page)),
    ...(isThere && showsHead(page) ? [headPointer(place, 'cross')] : []),
  ]
}
