import type { Container } from 'pixi.js'
import type { Sign } from '@/common/canvas-marks'
import { PathData } from '@/geometry'
import { DrawingDisplay } from '../../scene/display/drawing'

const BOX = 24

/** Its middle lies where it is put. */
export function drawSign({ path, color, lineColor = color, alpha = 1, size = BOX }: Sign): Container {
  const sign = new DrawingDisplay()
  sign.lineStyle({ width: 1, color: lineColor, native: true }).beginFill(color).drawPath(new PathData().addString(path))
  sign.pivot.set(BOX / 2)
  sign.scale.set(size / BOX)
  sign.alpha = alpha
  return sign
}
