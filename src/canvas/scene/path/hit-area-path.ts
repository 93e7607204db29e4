import { createMatrix, FILL_RULE, Path, PathData, type FillRule } from '@/geometry'
import { loadPathKit, type KitPath, type PathKit } from '@/geometry/path/path-kit'

export interface HitBandOptions {
  fill?: boolean
  /** Which displays get the wide band: "stroke" the unfilled ones, "fill" the filled ones, "all" both, "none" neither. */
  mode?: 'stroke' | 'fill' | 'all' | 'none'
  /** In screen units at zoom 1. */
  width: number
  /** The display's scale in the world. */
  sx?: number
  sy?: number
  viewportScale?: number
}

let kit: PathKit | undefined

/** The outline of a display, widened into the area in which a tap hits it. */
export class HitAreaPath {
  private outline = new PathData()
  private fillRule: FillRule = FILL_RULE.NONZERO
  /** Chord error of the point test: too small to be seen. */
  private tolerance: number | undefined
  private area: Path | undefined

  /** Starts anew. */
  rewind(): this {
    this.outline = new PathData()
    this.fillRule = FILL_RULE.NONZERO
    this.area = undefined
    return this
  }

  addPath(path: PathData, fillRule = this.fillRule): this {
    this.outline.addCommands(path.commands)
    this.fillRule = fillRule
    this.area = undefined
    return this
  }

  /** The renderer asks this for every tap. */
  contains(x: number, y: number): boolean {
    this.area ??= new Path(this.outline.getContours({ tolerance: this.tolerance }), this.fillRule)
    return this.area.contains(x, y)
  }

  toSVGString(): string {
    return this.outline.toString()
  }

  /** Turns the outline into its hit band, as wide on the screen for small and for large displays. */
  style({ fill = false, mode = 'stroke', width, sx = 1, sy = 1, viewportScale = 1 }: HitBandOptions): this {
    this.tolerance = 0.1 / Math.max(sx, sy)
    this.area = undefined
    const hasBand = mode === 'all' || mode === (fill ? 'fill' : 'stroke')
    if (!kit || (fill && !hasBand) || !(sx * sy > 0)) return this

    const growth = 1 + Math.max(Math.log10(viewportScale), -0.3)
    const scaled = this.outline
      .clone()
      .transform(createMatrix(sx, 0, 0, sy))
      .unArc()
    const path = kit.FromSVGString(scaled.toString())
    const band = path?.copy()
    try {
      if (!path || !band || !stroke(kit, band, hasBand ? width * growth : 1)) return this
      if (fill) {
        path.setFillType(this.fillRule === FILL_RULE.EVENODD ? kit.FillType.EVENODD : kit.FillType.WINDING)
        if (!band.op(path, kit.PathOp.UNION)) return this
      }
      this.outline = new PathData().addString(band.toSVGString()).transform(createMatrix(1 / sx, 0, 0, 1 / sy))
      this.fillRule = band.getFillTypeString()
    } finally {
      path?.delete()
      band?.delete()
    }
    return this
  }
}

const stroke = ({ StrokeCap, StrokeJoin }: PathKit, path: KitPath, width: number): KitPath | null =>
  path.stroke({ width, miter_limit: 4, cap: StrokeCap.SQUARE, join: StrokeJoin.MITER })

/** Without the kit there are no hit areas, and displays fall back to their own tests. */
export async function loadHitAreaPath(wasmBinary?: ArrayBufferView): Promise<void> {
  try {
    kit = await loadPathKit(wasmBinary)
  } catch (error) {
    console.warn('Precise hit areas are off:', error)
  }
}

export const createHitAreaPath = (): HitAreaPath | undefined => (kit ? new HitAreaPath() : undefined)

export const isHitAreaPath = (value: unknown): value is HitAreaPath => value instanceof HitAreaPath
