import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { drawing, type PlaceMarker } from '@lathmere/framework'
import type { Hw2Info } from './info'
import { gaugeOf } from './kinds'

/** Of what the camera on the head sees at once, in millimetres. */
export const CLOSE_UP = { width: 140, height: 100 }
/** Of the frame in whose middle the machine measures. */
export const SPOT = { width: 45, height: 30 }

const corners = (width: number, height: number) => {
  const arm = height / 5
  const [right, bottom] = [width - 1, height - 1]
  const path = [
    `M1 ${arm}V1H${arm}M${right - arm} 1H${right}V${arm}`,
    `M${right} ${bottom - arm}V${bottom}H${right - arm}M${arm} ${bottom}H1V${bottom - arm}`,
  ].join('')
  const cross = `M${width / 2 - 4} ${height / 2}h8M${width / 2} ${height / 2 - 4}v8`
  return drawing(width, height, `<path d="${path}${cross}" stroke="#28be44" stroke-width="1.5"/>`)
}

/** A frame that the user brings over a place. The head can't reach everything that lies before `left` and `top`. */
const frame = ({ width, height }: typeof SPOT, left: number, top = 0): PlaceMarker => ({
  ...{ x: 100, y: 100, width, height, offsetX: -width / 2, offsetY: -height / 2 },
  ...{ color: 0xffffff, alpha: 0, showStar: false, icon: { url: corners(width, height), width, height } },
  limitBounds: { topLeft: { x: left, y: top } },
})

const FEEDER_END = { x: 500, y: 250 }

const ON_SLATS: readonly string[] = [MODE.LASER_PLANE, MODE.HONEYCOMB_PANEL, MODE.BATCH_PROCESS]

/** For a close-up. */
export function closeUpMarker(mode: string): PlaceMarker {
  if (mode === MODE.LASER_CYLINDER) {
    const turned = frame({ width: CLOSE_UP.height, height: CLOSE_UP.width }, 0, 5)
    return { ...turned, limitBounds: { topLeft: { x: 0, y: 5 }, bottomRight: { x: 250, y: 500 } } }
  }
  if (ON_SLATS.includes(mode)) return frame(CLOSE_UP, 55)
  const marker = frame(CLOSE_UP, 5)
  return mode === MODE.LASER_CONVEYOR_FEEDER
    ? { ...marker, limitBounds: { ...marker.limitBounds, bottomRight: FEEDER_END } }
    : marker
}

/** For a measurement. */
export function spotMarker(mode: string, info: Hw2Info): PlaceMarker {
  const marker = frame(SPOT, gaugeOf(info) === 'camera' ? 55 : 45.5)
  return mode === MODE.LASER_CONVEYOR_FEEDER
    ? { ...marker, limitBounds: { ...marker.limitBounds, bottomRight: FEEDER_END } }
    : marker
}
