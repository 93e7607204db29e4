import type { CanvasPointerEvent } from '@/canvas/renderer'
import type { GraphicsDisplay } from '../../scene/display/graphics'
import { DISPLAY_TYPE, DRAW_EVENT, type DisplayType } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { CANVAS_EVENT, type EditMode } from '../constants'
import type { CanvasParts } from '../parts'

/** Smaller than a finger, in pixels. */
const SLIP = 5

export const DRAWN_TYPES: Partial<Record<EditMode, DisplayType>> = {
  RECT: DISPLAY_TYPE.RECT,
  CIRCLE: DISPLAY_TYPE.CIRCLE,
  LINE: DISPLAY_TYPE.LINE,
}

/** Draws a shape from here to where the pointer is lifted. */
export function beginDrawing(canvas: CanvasParts, event: CanvasPointerEvent): void {
  const type = DRAWN_TYPES[canvas.modes.curMode!]!
  const shape = createDisplay(type) as GraphicsDisplay
  const { layerTag, layerColor } = canvas.defaults.displayConfig
  shape.parseJSON({ layerTag, layerColor })
  canvas.selection.set([])
  canvas.modes.drawing = shape
  shape.once(DRAW_EVENT.DRAW_BEGIN as never, () => canvas.viewport.tempLayer.addChild(shape))
  shape.once(DRAW_EVENT.DRAW_DONE as never, () => finishDrawing(canvas, shape))
  shape.start(event.getLocalPosition(canvas.viewport), event)
}

/** Puts a drawn shape onto the page. A slip of the finger is none. */
function finishDrawing(canvas: CanvasParts, display: GraphicsDisplay): void {
  canvas.modes.drawing = undefined
  const { width, height } = canvas.viewport.boundsOnStage([display])
  if (width < SLIP && height < SLIP) display.destroy({ children: true })
  else {
    canvas.page.add([display])
    canvas.history.record(display)
  }
  canvas.emit(CANVAS_EVENT.DRAW_DISPLAY_DONE)
}
