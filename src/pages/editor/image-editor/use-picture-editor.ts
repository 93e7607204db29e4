import { onBeforeUnmount, reactive, ref, type Ref } from 'vue'
import { Fingers } from './fingers'
import { PictureSheet } from './picture-sheet'
import { ShownPicture } from './shown-picture'
import { IMAGE_PROCESS_TOOL, PRESSES, type ImageTool, type ToolSettings } from './tools'
import { toPicture } from './view'

/** Speed of zooming: exponent of the factor for one step of a wheel, and for one of a pinch on a trackpad. */
const WHEEL_ZOOM = { wheel: 0.0025, trackpad: 0.01 }

/** Tools that take parts of a picture away, in an area in which fingers and mouse use them. */
export function usePictureEditor(area: Ref<HTMLElement | null>, screen: Ref<HTMLCanvasElement | null>) {
  const tool = ref<ImageTool>(IMAGE_PROCESS_TOOL.MAGIC_WAND)
  const settings: ToolSettings = reactive({ aberration: 40, eraserSize: 40 })
  const steps = reactive({ canUndo: false, canRedo: false })

  let sheet: PictureSheet | undefined
  const shown = new ShownPicture(area, screen)
  const fingers = new Fingers(
    shown,
    () => !!sheet && !sheet.isMoving,
    (at, time) => PRESSES[tool.value]({ sheet: sheet!, shown, settings }, at, time),
  )

  function open(canvas: HTMLCanvasElement): void {
    sheet = new PictureSheet(canvas, showSheet)
    shown.open(canvas)
    showSheet()
  }

  function showSheet(): void {
    steps.canUndo = sheet!.canUndo
    steps.canRedo = sheet!.canRedo
    shown.update(sheet!.content)
  }

  function choose(next: ImageTool): void {
    if (next === tool.value) return
    tool.value = next
    shown.frame.value = undefined
    if (next !== IMAGE_PROCESS_TOOL.CUTTER || !sheet) return
    shown.fit()
    shown.showFrame()
  }

  /** Keeps what lies in the frame. */
  function cut(): void {
    const { frame, content, view } = shown
    if (!frame.value || !content.value) return
    const part = toPicture(view.value, frame.value)
    const { width, height } = content.value
    frame.value = undefined
    if (part.width < width - 0.5 || part.height < height - 0.5) sheet!.cut(part)
  }

  /** The wheel moves the picture; with Ctrl, as trackpads report a pinch, and for the cutter it zooms. */
  function onWheel(event: WheelEvent): void {
    const { deltaX, deltaY, ctrlKey } = event
    if (ctrlKey || tool.value === IMAGE_PROCESS_TOOL.CUTTER)
      shown.zoomBy(Math.exp(-deltaY * (ctrlKey ? WHEEL_ZOOM.trackpad : WHEEL_ZOOM.wheel)), shown.placeOf(event))
    else shown.moveBy(-deltaX, -deltaY)
  }

  onBeforeUnmount(() => {
    shown.close()
    sheet?.close()
  })

  return {
    tool,
    settings,
    steps,
    shown,
    fingers,
    open,
    choose,
    cut,
    onWheel,
    go: (by: -1 | 1) => sheet?.go(by),
    takeContent: () => sheet?.takeContent(),
  }
}
