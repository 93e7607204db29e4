import { computed, onBeforeUnmount, reactive, ref, shallowRef, watch, type Ref } from 'vue'
import type { Point, Rect } from '@/geometry'
import { PointerStroke, type Curve } from '../drawing-board/pointer-stroke'
import { eraseCurve, PictureSheet } from './picture-sheet'
import { coverFrame, fitView, LEAST_SIDE, spanWithin, toPicture, toScreen, zoomView, type View } from './view'

export const IMAGE_PROCESS_TOOL = { MAGIC_WAND: 'magicWand', ERASER: 'eraser', CUTTER: 'cutter' } as const
export type ImageTool = (typeof IMAGE_PROCESS_TOOL)[keyof typeof IMAGE_PROCESS_TOOL]

/** Work of a tool while one finger is down. Points are those of the screen. */
interface Press {
  move?(at: Point, time: number, last: Point): void
  /** Ends a press; without a place it is given up. */
  end?(at?: Point): void
}

const WHEEL_ZOOM = { wheel: 0.0025, trackpad: 0.01 }

/** Tools that take parts of a picture away, in an area in which fingers and mouse use them. */
export function usePictureEditor(area: Ref<HTMLElement | null>, screen: Ref<HTMLCanvasElement | null>) {
  const tool = ref<ImageTool>(IMAGE_PROCESS_TOOL.MAGIC_WAND)
  /** The tolerance of the wand, and the size of the eraser in pixels of the screen. */
  const settings = reactive({ aberration: 40, eraserSize: 40 })
  const state = reactive({ canUndo: false, canRedo: false, fingers: 0 })
  /** Box around what is left of the picture, in its pixels. */
  const content = shallowRef<Rect>()
  /** The view in which all of the picture is seen. */
  const home = shallowRef<View>({ x: 0, y: 0, scale: 1 })
  const view = shallowRef(home.value)
  /** Box that the cutter keeps, on the screen. */
  const frame = shallowRef<Rect>()
  const pointer = shallowRef<Point>()

  const zoom = computed(() => Math.round((100 * view.value.scale) / home.value.scale))
  const contentOnScreen = computed(() => content.value && toScreen(view.value, content.value))

  let sheet: PictureSheet | undefined

  function open(canvas: HTMLCanvasElement): void {
    sheet = new PictureSheet(canvas, tell)
    adapt()
    tell()
    resizing.observe(area.value!)
  }

  function tell(): void {
    const { canUndo, canRedo } = sheet!
    state.canUndo = canUndo
    state.canRedo = canRedo
    content.value = sheet!.content
    if (frame.value) showFrame()
    repaint()
  }

  // The view

  /** Browsers show a canvas as large as a photo very slowly. This one has the pixels of the screen only. */
  function paint(): void {
    painting = 0
    const canvas = screen.value!
    const { x, y, scale } = view.value
    const context = screenContext()
    context.resetTransform()
    context.clearRect(0, 0, canvas.width, canvas.height)
    context.scale(devicePixelRatio, devicePixelRatio)
    context.imageSmoothingQuality = 'medium'
    context.drawImage(sheet!.canvas, x, y, scale * sheet!.canvas.width, scale * sheet!.canvas.height)
  }

  /** The screen is drawn without the graphics processor, which would have to be given all of the photo each time. */
  const screenContext = () => screen.value!.getContext('2d', { willReadFrequently: true })!

  let painting = 0
  const repaint = () => {
    painting ||= requestAnimationFrame(paint)
  }
  watch(view, repaint)

  function look(next: View): void {
    view.value = frame.value && content.value ? coverFrame(next, content.value, frame.value) : next
  }

  function fit(): void {
    const { clientWidth: width, clientHeight: height } = area.value!
    home.value = fitView({ width, height }, sheet!.canvas)
    look(home.value)
  }

  /** Makes the screen as large as its area. */
  function adapt(): void {
    const { clientWidth, clientHeight } = area.value!
    const canvas = screen.value!
    const [width, height] = [clientWidth, clientHeight].map((length) => Math.round(length * devicePixelRatio))
    if (canvas.width === width && canvas.height === height) return
    canvas.width = width
    canvas.height = height
    const hasFrame = !!frame.value
    frame.value = undefined
    fit()
    if (hasFrame) showFrame()
  }
  const resizing = new ResizeObserver(adapt)

  const zoomBy = (factor: number, about: Point) => look(zoomView(view.value, factor, about, home.value.scale))
  const moveBy = (x: number, y: number) => look({ ...view.value, x: view.value.x + x, y: view.value.y + y })

  function onWheel(event: WheelEvent): void {
    const { deltaX, deltaY, ctrlKey } = event
    if (ctrlKey || tool.value === IMAGE_PROCESS_TOOL.CUTTER)
      zoomBy(Math.exp(-deltaY * (ctrlKey ? WHEEL_ZOOM.trackpad : WHEEL_ZOOM.wheel)), place(event))
    else moveBy(-deltaX, -deltaY)
  }

  // The tools

  function choose(next: ImageTool): void {
    if (next === tool.value) return
    tool.value = next
    frame.value = undefined
    if (next !== IMAGE_PROCESS_TOOL.CUTTER || !sheet) return
    fit()
    showFrame()
  }

  const showFrame = () => {
    frame.value = contentOnScreen.value
  }

  /** Keeps what lies in the frame. */
  function cut(): void {
    if (!frame.value || !content.value) return
    const part = toPicture(view.value, frame.value)
    const { width, height } = content.value
    frame.value = undefined
    if (part.width < width - 0.5 || part.height < height - 0.5) sheet!.cut(part)
  }

  const toPixels = ({ x, y }: Point): Point => toPicture(view.value, { x, y, width: 0, height: 0 })

  const presses: Record<ImageTool, (start: Point, time: number) => Press> = {
    [IMAGE_PROCESS_TOOL.MAGIC_WAND]: () => ({
      end(at) {
        if (at) sheet!.clearAround(toPixels(at), settings.aberration)
      },
    }),
    [IMAGE_PROCESS_TOOL.ERASER](start, time) {
      const stroke = new PointerStroke({ ...start, time })
      let hasErased = false
      const erase = ({ from, bend, to }: Curve) => {
        hasErased = true
        const curve = { from: toPixels(from), bend: toPixels(bend), to: toPixels(to) }
        sheet!.erase(curve, settings.eraserSize / view.value.scale)
        eraseCurve(screenContext(), { from, bend, to }, settings.eraserSize)
      }
      return {
        move(at, time) {
          const curve = stroke.moveTo({ ...at, time })
          if (curve) erase(curve)
        },
        end(at) {
          if (at) erase(stroke.end())
          if (hasErased) sheet!.record()
        },
      }
    },
    [IMAGE_PROCESS_TOOL.CUTTER](start) {
      if (frame.value) return { move: (at, _time, last) => moveBy(at.x - last.x, at.y - last.y) }
      return {
        move: (at) => {
          frame.value = contentOnScreen.value && spanWithin(start, at, contentOnScreen.value)
        },
        end() {
          const { width = 0, height = 0 } = frame.value ?? {}
          if (Math.min(width, height) < LEAST_SIDE) frame.value = undefined
        },
      }
    },
  }

  // One finger uses the tool, two move and zoom the picture.

  const fingers = new Map<number, Point>()
  let press: Press | undefined

  function place({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = area.value!.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  function onDown(event: PointerEvent): void {
    if (event.button !== 0 || !sheet || sheet.isMoving || fingers.size > 1) return
    area.value!.setPointerCapture(event.pointerId)
    const at = place(event)
    fingers.set(event.pointerId, at)
    state.fingers = fingers.size
    press?.end?.()
    press = fingers.size > 1 ? undefined : presses[tool.value](at, event.timeStamp)
  }

  function onMove(event: PointerEvent): void {
    const { pointerId, timeStamp } = event
    const at = (pointer.value = place(event))
    const last = fingers.get(pointerId)
    if (!last) return
    fingers.set(pointerId, at)
    const other = [...fingers].find(([id]) => id !== pointerId)?.[1]
    if (other) pinch(last, at, other)
    else press?.move?.(at, timeStamp, last)
  }

  function pinch(last: Point, at: Point, other: Point): void {
    const span = ({ x, y }: Point) => Math.max(1, Math.hypot(x - other.x, y - other.y))
    moveBy((at.x - last.x) / 2, (at.y - last.y) / 2)
    zoomBy(span(at) / span(last), { x: (at.x + other.x) / 2, y: (at.y + other.y) / 2 })
  }

  function onUp(event: PointerEvent): void {
    if (!fingers.delete(event.pointerId)) return
    state.fingers = fingers.size
    press?.end?.(event.type === 'pointerup' ? place(event) : undefined)
    press = undefined
  }

  onBeforeUnmount(() => {
    resizing.disconnect()
    cancelAnimationFrame(painting)
    sheet?.close()
  })

  return {
    tool,
    settings,
    state,
    content,
    contentOnScreen,
    home,
    view,
    zoom,
    frame,
    pointer,
    open,
    fit,
    choose,
    cut,
    onWheel,
    onDown,
    onMove,
    onUp,
    go: (by: -1 | 1) => sheet?.go(by),
    takeContent: () => sheet?.takeContent(),
  }
}
