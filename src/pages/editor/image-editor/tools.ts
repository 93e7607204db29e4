import type { Point } from '@/geometry'
import { PointerStroke, type Curve } from '../drawing-board/pointer-stroke'
import { eraseCurve, type PictureSheet } from './picture-sheet'
import type { ShownPicture } from './shown-picture'
import { shortestSide, spanWithin } from './view'

export const IMAGE_PROCESS_TOOL = { MAGIC_WAND: 'magicWand', ERASER: 'eraser', CUTTER: 'cutter' } as const
export type ImageTool = (typeof IMAGE_PROCESS_TOOL)[keyof typeof IMAGE_PROCESS_TOOL]

export interface ToolSettings {
  /** Tolerance of the wand. */
  aberration: number
  /** Width of the eraser (px of the screen). */
  eraserSize: number
}

/** Work of a tool while one finger is down. Points are those of the screen. */
export interface Press {
  move?(at: Point, time: number, last: Point): void
  /** Ends a press; without a place it is given up. */
  end?(at?: Point): void
}

/** All that a tool works with. */
interface Work {
  sheet: PictureSheet
  shown: ShownPicture
  settings: ToolSettings
}

const pressWand = ({ sheet, shown, settings }: Work): Press => ({
  end(at) {
    if (at) sheet.clearAround(shown.toPixels(at), settings.aberration)
  },
})

function pressEraser({ sheet, shown, settings }: Work, start: Point, time: number): Press {
  const stroke = new PointerStroke({ ...start, time })
  let hasErased = false
  const erase = ({ from, bend, to }: Curve) => {
    hasErased = true
    const curve = { from: shown.toPixels(from), bend: shown.toPixels(bend), to: shown.toPixels(to) }
    sheet.erase(curve, settings.eraserSize / shown.view.value.scale)
    eraseCurve(shown.context, { from, bend, to }, settings.eraserSize)
  }
  return {
    move(at, time) {
      const curve = stroke.moveTo({ ...at, time })
      if (curve) erase(curve)
    },
    end(at) {
      if (at) erase(stroke.end())
      if (hasErased) sheet.record()
    },
  }
}

/** Draws a frame, or moves the picture behind the one that is there. */
function pressCutter({ shown }: Work, start: Point): Press {
  const { frame, contentOnScreen } = shown
  if (frame.value) return { move: (at, _time, last) => shown.moveBy(at.x - last.x, at.y - last.y) }
  return {
    move(at) {
      frame.value = contentOnScreen.value && spanWithin(start, at, contentOnScreen.value)
    },
    end() {
      if (!frame.value || !contentOnScreen.value) return
      const { width, height } = contentOnScreen.value
      if (frame.value.width < shortestSide(width) || frame.value.height < shortestSide(height)) frame.value = undefined
    },
  }
}

/** Begins the work of each tool where a finger has come down. */
export const PRESSES: Record<ImageTool, (work: Work, start: Point, time: number) => Press> = {
  [IMAGE_PROCESS_TOOL.MAGIC_WAND]: pressWand,
  [IMAGE_PROCESS_TOOL.ERASER]: pressEraser,
  [IMAGE_PROCESS_TOOL.CUTTER]: pressCutter,
}
