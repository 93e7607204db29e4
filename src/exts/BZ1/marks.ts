import { PROCESSING_EVENT, PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import { areaMask, headPointer, MASK_TONES, MESH_SIZE, PRINTED_SIZE, printFrame, type Page } from '@lathmere/framework'
import { areaOf } from './areas'
import { pointedBy, pointerOffset, showsCross } from './head'
import type { Bz1Info } from './info'

/** What the cross, or the feeder, does not reach; and what of a printing screen prints. */
export function marks(info: Bz1Info, { mode, form }: Page): readonly CanvasMark[] {
  const { width, startY = 0 } = areaOf(mode)
  const strip = (height: number) => ({ x: 0, y: 0, width, height })
  if (mode === MODE.LASER_CONVEYOR_FEEDER) return startY ? [areaMask([strip(startY)])] : []
  const pointer = headPointer(pointedBy(info, info.place, form.focalLength), showsCross(info) ? 'cross' : 'spot')
  const { y: unreached } = pointerOffset(info, form.focalLength)
  return [
    ...(unreached > 0 ? [areaMask([strip(unreached)], MASK_TONES.hint)] : []),
    ...(mode === MODE.SCREEN_PRINT
      ? printFrame({ x: 0, y: 0 }, PRINTED_SIZE[form.meshSize ?? MESH_SIZE.MESH_SIZE_BIG])
      : []),
    ...(info.status !== PROCESSING_EVENT.DISCONNECT ? [pointer] : []),
  ]
}
