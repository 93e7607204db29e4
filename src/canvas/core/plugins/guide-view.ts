import { once } from 'es-toolkit'
import { BitmapFont, BitmapText, Container } from 'pixi.js'
import { createHairlines } from '@/canvas/renderer'
import type { Bounds } from '@/geometry'
import type { GuideLineOptions } from './guide-line'
import { guideSegments, type GuideSegment } from './guide-segments'
import type { FoundLines } from './guide-targets'

const LABEL_FONT = 'guide-line'

/** Distances change with every step of a drag: their digits lie ready in one picture. */
const installLabelFont = once((fontSize: number) =>
  BitmapFont.install({
    name: LABEL_FONT,
    style: { fontSize, fill: 'white' },
    chars: [['0', '9'], '. '],
    resolution: 2,
  }),
)

/** The guide lines as they are seen, with the widths of the gaps between what they join. */
export class GuideView extends Container {
  constructor(private readonly options: GuideLineOptions) {
    super({ label: 'GUIDELINE', eventMode: 'none' })
  }

  clear(): void {
    for (const child of this.removeChildren()) child.destroy({ children: true })
  }

  /** The lines go through a box and through what it is aligned with. */
  show({ upright, flat }: FoundLines, box: Bounds, zoom: number): void {
    this.draw(guideSegments(upright, box.minY, box.maxY), true, zoom)
    this.draw(guideSegments(flat, box.minX, box.maxX), false, zoom)
  }

  /** Texts keep their size on the screen. */
  scaleLabels(zoom: number): void {
    for (const child of this.children) if (child instanceof BitmapText) child.scale.set(1 / zoom)
  }

  private draw(segments: readonly GuideSegment[], isUpright: boolean, zoom: number): void {
    const { alignLineColor, distanceLineColor } = this.options
    for (const isDistance of [false, true]) {
      const contours = segments
        .filter((segment) => !!segment.isDistance === isDistance)
        .map(({ at, from, to }) => (isUpright ? [at, from, at, to] : [from, at, to, at]))
      if (!contours.length) continue
      const lines = createHairlines(contours, { minX: 0, minY: 0, maxX: 0, maxY: 0 })
      lines.tint = isDistance ? distanceLineColor : alignLineColor
      this.addChild(lines)
    }
    for (const segment of segments) if (segment.isDistance) this.addLabel(segment, isUpright, zoom)
  }

  private addLabel({ at, from, to }: GuideSegment, isUpright: boolean, zoom: number): void {
    const { pixelPerUnit, fractionDigits, unit, fontSize, fontColor: fill } = this.options
    const half = (from + to) / 2
    installLabelFont(fontSize)
    const label = new BitmapText({
      text: `${(Math.abs(to - from) / pixelPerUnit).toFixed(fractionDigits)} ${unit}`,
      style: { fontFamily: LABEL_FONT, fontSize, fill },
      anchor: isUpright ? { x: 1, y: 0.5 } : { x: 0.5, y: 1 },
    })
    label.scale.set(1 / zoom)
    label.position.set(isUpright ? at : half, isUpright ? half : at)
    this.addChild(label)
  }
}
