import { PROCESSING_MODE as MODE } from '@lathmere/common'
import { drawing, type PlaceMarker } from '@lathmere/framework'
import { areaOf } from './areas'
import { GAUGE_OFFSETS, HEAD } from './config'
import type { Hw2Info } from './info'
import { gaugeOf } from './kinds'

/** The size of what the camera on the head sees at once, in millimetres. */
export const CLOSE_UP = { width: 140, height: 100 }
/** The size of the frame in whose middle the machine measures. */
export const SPOT = { width: 45, height: 30 }

const corners = (width: number, height: number) => {
  const arm = height / 5
  const right = width - 1
  const bottom = height - 1
  const path = [
    `M1 ${arm}V1H${arm}M${right - arm} 1H${right}V${arm}`,
    `M${right} ${bottom - arm}V${bottom}H${right - arm}M${arm} ${bottom}H1V${bottom - arm}`,
  ].join('')
  const cross = `M${width / 2 - 4} ${height / 2}h8M${width / 2} ${height / 2 - 4}v8`
  return drawing(width, height, `<path d="${path}${cross}" stroke="#28be44" stroke-width="1.5"/>`)
}

/** A frame that the user brings over a place. The head can't reach everything that lies before `left` and `top`. */
const frame = ({ width, height }: typeof SPOT, left: number, top = 0): PlaceMarker => ({
  x: 100,
  y: 100,
  width,
  height,
  offsetX: -width / 2,
  offsetY: -height / 2,
  color: 0xffffff,
  alpha: 0,
  showStar: false,
  icon: { url: corners(width, height), width, height },
  limitBounds: { topLeft: { x: left, y: top } },
})

const endingAt = (marker: PlaceMarker, x: number, y: number): PlaceMarker => ({
  ...marker,
  limitBounds: { ...marker.limitBounds, bottomRight: { x, y } },
})
const ofFeeder = (marker: PlaceMarker) => endingAt(marker, 500, 250)

const ON_SLATS: readonly string[] = [MODE.LASER_PLANE, MODE.HONEYCOMB_PANEL, MODE.BATCH_PROCESS]

/** The marker of a close-up. */
export function closeUpMarker(mode: string): PlaceMarker {
  if (mode === MODE.LASER_CYLINDER) {
    return endingAt(frame({ width: CLOSE_UP.height, height: CLOSE_UP.width }, 0, 5), 250, 500)
  }
  if (ON_SLATS.includes(mode)) return frame(CLOSE_UP, 55)
  const marker = frame(CLOSE_UP, 5)
  return mode === MODE.LASER_CONVEYOR_FEEDER ? ofFeeder(marker) : marker
}

/** The marker of a measurement. */
export function spotMarker(mode: string, info: Hw2Info): PlaceMarker {
  const gauge = gaugeOf(info)
  const marker = frame(SPOT, gauge === 'camera' ? 55 : 45.5)
  if (mode === MODE.LASER_CONVEYOR_FEEDER) return ofFeeder(marker)
  // The marker goes as low as the head comes: older ones measure well above their laser.
  const lowest = HEAD.reach.y + GAUGE_OFFSETS[gauge].y + SPOT.height / 2
  const { width, height } = areaOf({ mode })
  return endingAt(marker, width, Math.min(height, lowest))
}
