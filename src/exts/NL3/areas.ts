import { BED_SIZE, PROCESSING_MODE as MODE, type CanvasMark } from '@lathmere/common'
import { areaMask, type Area } from '@lathmere/framework'

/** In millimetres from the edges: what the ink head doesn't reach. */
const INSET = { left: 4, up: 13, down: 2.5 }

const { width, height } = BED_SIZE
const PRINTED: Area = { ...BED_SIZE, startX: INSET.left, startY: INSET.up, endX: width, endY: height - INSET.down }

export const areaOf = (mode: string): Area => (mode === MODE.INK_PRINT ? PRINTED : BED_SIZE)

export const marksOf = (mode: string): readonly CanvasMark[] =>
  mode !== MODE.INK_PRINT
    ? []
    : [
        areaMask([
          { x: 0, y: 0, width, height: INSET.up },
          { x: 0, y: INSET.up, width: INSET.left, height: height - INSET.up - INSET.down },
          { x: 0, y: height - INSET.down, width, height: INSET.down },
        ]),
      ]
