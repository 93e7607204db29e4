import { FederatedPointerEvent, Point, type Container, type PointData } from 'pixi.js'
import { invertMatrix, mapPoint } from '@/geometry'

/** Browser's event from which a canvas event was made. */
type CanvasDomEvent = PointerEvent | MouseEvent | TouchEvent

/** A finger, as the renderer passes it on, with the event that brought it. */
export type CanvasTouch = Touch & { touchEvent?: TouchEvent; isOneOfSeveral?: boolean }

/** The event that reaches the objects of a canvas. */
export class CanvasPointerEvent extends FederatedPointerEvent {
  /** The page's event: for a touch the whole one, which knows all fingers. */
  get domEvent(): CanvasDomEvent {
    const native = this.nativeEvent as unknown as CanvasTouch | PointerEvent
    return ('touchEvent' in native && native.touchEvent) || (native as PointerEvent)
  }

  /** Whether another finger has come along, even if it has left again. */
  get isOneOfSeveral(): boolean {
    return !!(this.nativeEvent as unknown as CanvasTouch).isOneOfSeveral
  }

  /** Whether the event hit the canvas itself and nothing that lies over it. */
  get isInView(): boolean {
    return this.domEvent.target === (this.manager as unknown as { domElement?: EventTarget }).domElement
  }

  /** The place within an object, by where that is now, and not in the last frame. */
  override getLocalPosition<P extends PointData = Point>(object: Container, point?: P, from?: PointData): P {
    const { x, y } = from ?? this.global
    const local = mapPoint(invertMatrix(object.getGlobalTransform()), x, y)
    return Object.assign(point ?? (new Point() as PointData as P), local)
  }
}
