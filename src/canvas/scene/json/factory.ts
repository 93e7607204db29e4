import { reportFault } from '@/common/faults'
import type { BitmapDisplay } from '../display/bitmap'
import { CircleDisplay } from '../display/circle'
import type { Display } from '../display/display'
import { LineDisplay } from '../display/line'
import { PathDisplay } from '../display/path'
import { PenDisplay } from '../display/pen'
import { PolygonDisplay } from '../display/polygon'
import { RectDisplay } from '../display/rect'
import { TextDisplay } from '../display/text'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayType } from '../display/types'

/** The class of each type. */
interface DisplayClasses {
  BITMAP: BitmapDisplay
  CIRCLE: CircleDisplay
  LINE: LineDisplay
  PATH: PathDisplay
  PEN: PenDisplay
  POLYGON: PolygonDisplay
  RECT: RectDisplay
  TEXT: TextDisplay
}

type DisplayOf<T extends string> = T extends keyof DisplayClasses ? DisplayClasses[T] : Display
type DisplayMaker = (record?: DisplayAttributes) => Display

const makers = new Map<string, DisplayMaker>([
  [DISPLAY_TYPE.CIRCLE, (record) => new CircleDisplay(record)],
  [DISPLAY_TYPE.LINE, (record) => new LineDisplay(record)],
  [DISPLAY_TYPE.PATH, (record) => new PathDisplay(record)],
  [DISPLAY_TYPE.PEN, (record) => new PenDisplay(record)],
  [DISPLAY_TYPE.POLYGON, (record) => new PolygonDisplay(record)],
  [DISPLAY_TYPE.RECT, (record) => new RectDisplay(record)],
  [DISPLAY_TYPE.TEXT, (record) => new TextDisplay(record)],
])

/** Pictures and texts make displays themselves: they enter their own class when they are loaded. */
export function registerDisplay(type: DisplayType, make: DisplayMaker): void {
  makers.set(type, make)
}

/** A display made from its record, or an empty one to be drawn; nothing when the type or the record is no good. */
export function createDisplay<T extends DisplayType | (string & {})>(
  type: T,
  record?: DisplayAttributes,
): DisplayOf<T> | undefined {
  try {
    return makers.get(type)?.(record) as DisplayOf<T> | undefined
  } catch (error) {
    reportFault(`No ${type} could be made from its record:`, error)
    return undefined
  }
}
