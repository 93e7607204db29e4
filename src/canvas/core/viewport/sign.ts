import { Text, type Container } from 'pixi.js'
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

const PLATE = { color: 0xe6e8ec, height: 20, margin: 6 }

/** In the box of a sign, below what is drawn there; it begins or ends on that side. */
export function drawLabel(text: string, side: 'left' | 'right'): Container {
  const label = new Text({ text, style: { fontSize: 13, fill: 0x545458 }, resolution: 2, anchor: 0.5 })
  const { color, height, margin } = PLATE
  const width = label.width + 2 * margin
  const plate = new DrawingDisplay()
    .beginFill(color)
    .drawRoundedRect(-width / 2, -height / 2, width, height, height / 4)
  plate.addChild(label)
  plate.position.set(side === 'left' ? width / 2 : BOX - width / 2, BOX + height / 2 + margin)
  return plate
}
