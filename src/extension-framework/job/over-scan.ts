import type { Area } from '../machine/model'

interface ScannedBox {
  /** Speed and acceleration in mm/s and mm/s². */
  speed: number
  accel: number
  x: number
  y: number
  width: number
  height: number
}

/** The way beside a picture on which the head gets up to speed, as far as the bed has room. */
export function overScanDistance(
  { speed, accel, x, y, width, height }: ScannedBox,
  area: Area,
  isVertical = false,
): number {
  const needed = speed ** 2 / accel / 2
  const room = isVertical ? [y, area.height - y - height] : [x, area.width - x - width]
  const distance = Math.min(needed, ...room)
  return distance < 0.001 ? 0 : distance
}
