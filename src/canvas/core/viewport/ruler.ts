import { Container, Graphics, Sprite, Texture } from 'pixi.js'
import type { Bounds, Point, Size } from '@/geometry'

export const RULER_POSITION = { TOP: 'TOP', BOTTOM: 'BOTTOM', LEFT: 'LEFT', RIGHT: 'RIGHT' } as const
export type RulerPosition = (typeof RULER_POSITION)[keyof typeof RULER_POSITION]

export interface RulerOptions {
  positions: RulerPosition[]
  /** Of a band, in pixels of the stage. */
  size: number
  /** World units a shown unit. */
  pixelPerUnit: number
  backgroundColor: number
  scaleColor: number
  scaleAlpha: number
  borderColor: number
  borderAlpha: number
  fontColor: number
  fontSize: number
  markColor: number
  markAlpha: number
}

export const RULER_DEFAULTS: RulerOptions = {
  positions: ['TOP', 'BOTTOM', 'LEFT', 'RIGHT'],
  size: 20,
  pixelPerUnit: 1,
  backgroundColor: 0xf1f1f1,
  scaleColor: 0xd5d7d7,
  scaleAlpha: 1,
  borderColor: 0xd5d7d7,
  borderAlpha: 1,
  fontColor: 0x747a7a,
  fontSize: 10,
  markColor: 0x00c800,
  markAlpha: 0.1,
}

const MINOR_TICKS = 10
const STEPS = [
  { upTo: 20, step: 1 },
  { upTo: 200, step: 10 },
  { upTo: 2000, step: 100 },
  { upTo: 10000, step: 500 },
]

/** Between labelled ticks, for a screen that shows so many units. */
export const majorStep = (shownUnits: number): number => STEPS.find(({ upTo }) => shownUnits <= upTo)?.step ?? 10000

export interface Tick {
  /** Pixels from the band's start. */
  at: number
  /** Only long ticks carry their value. */
  value?: number
}

/** The ticks of a band of a length that starts at a place of the scale; none without a usable scale. */
export function rulerTicks(length: number, start: number, pixelsPerStep: number, step: number): Tick[] {
  const minor = pixelsPerStep / MINOR_TICKS
  const ticks: Tick[] = []
  if (!(minor > 0) || !Number.isFinite(minor)) return ticks
  for (let i = Math.ceil(start / minor - 1e-7); i * minor - start < length; i++) {
    const at = i * minor - start
    // Adding zero turns -0 into 0.
    ticks.push(i % MINOR_TICKS === 0 ? { at, value: (i / MINOR_TICKS) * step + 0 } : { at })
  }
  return ticks
}

const hex = (color: number, alpha = 1): string =>
  `rgba(${(color >> 16) & 255},${(color >> 8) & 255},${color & 255},${alpha})`

interface Band extends Size {
  x: number
  y: number
  /** Of the scale at the band's first pixel. */
  start: number
  /** The ticks stand at the upper edge. */
  isTopward: boolean
  isTurned: boolean
}

/** Scales along the edges of the stage, with the extent of the selection. */
export class Ruler extends Container {
  options: RulerOptions
  private stageScale = 1
  private offset: Point = { x: 0, y: 0 }
  private marked: Bounds | undefined
  private readonly bands = new Container()
  private readonly mark = new Graphics()
  private readonly ratio = window.devicePixelRatio

  constructor(
    private stage: Size,
    options: Partial<RulerOptions> = {},
  ) {
    super({ label: 'ruler', eventMode: 'none' })
    this.options = { ...RULER_DEFAULTS, ...options }
    this.addChild(this.bands, this.mark)
  }

  get sparsity(): number {
    return majorStep(this.stage.width / this.stageScale / this.options.pixelPerUnit)
  }

  zoom(scale: number, x: number, y: number): void {
    this.stageScale = scale
    this.offset = { x, y }
    this.draw()
  }

  resize(width: number, height: number): void {
    this.stage = { width, height }
    this.draw()
  }

  updateOptions(options: Partial<RulerOptions>): void {
    this.options = { ...this.options, ...options }
    this.draw()
  }

  /** Shows the extent of something in the world. */
  highlight(bounds: Bounds): void {
    const { minX, minY, maxX, maxY } = bounds
    this.marked = [minX, minY, maxX, maxY].every(Number.isFinite) ? { minX, minY, maxX, maxY } : undefined
    this.drawMark()
  }

  unHighlight(): void {
    this.marked = undefined
    this.drawMark()
  }

  draw(): void {
    for (const band of this.bands.removeChildren()) band.destroy({ texture: true, textureSource: true })
    for (const position of this.options.positions) {
      const band = this.placeBand(position)
      const sprite = new Sprite(Texture.from(this.paintBand(band), true))
      sprite.position.set(band.x, band.y)
      sprite.scale.set(1 / this.ratio)
      if (band.isTurned) sprite.angle = -90
      this.bands.addChild(sprite)
    }
    this.drawMark()
  }

  private placeBand(position: RulerPosition): Band {
    const { stage, offset, options } = this
    const { size } = options
    const across = { width: stage.width, height: size, start: -offset.x, isTurned: false }
    // Turned to the left, a band runs upwards: it is painted from its far end.
    const down = { width: stage.height, height: size, start: -offset.y, isTurned: true }
    switch (position) {
      case 'TOP':
        return { ...across, x: 0, y: 0, isTopward: false }
      case 'BOTTOM':
        return { ...across, x: 0, y: stage.height - size, isTopward: true }
      case 'LEFT':
        return { ...down, x: 0, y: stage.height, isTopward: false }
      case 'RIGHT':
        return { ...down, x: stage.width - size, y: stage.height, isTopward: true }
    }
  }

  private paintBand({ width, height, start, isTopward, isTurned }: Band): HTMLCanvasElement {
    const { options, ratio, stageScale, sparsity } = this
    const canvas = document.createElement('canvas')
    const w = (canvas.width = Math.max(1, Math.round(width * ratio)))
    const h = (canvas.height = Math.max(1, Math.round(height * ratio)))
    const context = canvas.getContext('2d')!
    context.fillStyle = hex(options.backgroundColor)
    context.fillRect(0, 0, w, h)
    const line = (x1: number, y1: number, x2: number, y2: number) => {
      context.moveTo(x1, y1)
      context.lineTo(x2, y2)
    }
    const edge = isTopward ? 0 : h
    context.beginPath()
    context.strokeStyle = hex(options.borderColor, options.borderAlpha)
    line(0, edge, w, edge)
    context.stroke()

    context.beginPath()
    context.lineWidth = ratio
    context.strokeStyle = hex(options.scaleColor, options.scaleAlpha)
    context.fillStyle = hex(options.fontColor)
    context.font = `${options.fontSize * ratio}px system-ui, -apple-system, sans-serif`
    const pixelsPerStep = options.pixelPerUnit * stageScale * sparsity * ratio
    for (const { at, value } of rulerTicks(w, start * ratio, pixelsPerStep, sparsity)) {
      const x = isTurned ? w - at : at
      if (value === undefined) line(x, edge, x, isTopward ? 0.25 * h : 0.75 * h)
      else {
        line(x, h, x, 0)
        context.fillText(`${value}`, x + 4.5, h * (isTopward ? 0.65 : 0.5))
      }
    }
    context.stroke()
    return canvas
  }

  private drawMark(): void {
    const { mark, marked, stage, stageScale, offset, options } = this
    const { size, positions, markColor, markAlpha } = options
    mark.clear()
    if (!marked) return
    const x = marked.minX * stageScale + offset.x
    const y = marked.minY * stageScale + offset.y
    const width = (marked.maxX - marked.minX) * stageScale
    const height = (marked.maxY - marked.minY) * stageScale
    for (const position of positions) {
      if (position === 'TOP' || position === 'BOTTOM')
        mark.rect(x, position === 'TOP' ? 0 : stage.height - size, width, size)
      else mark.rect(position === 'LEFT' ? 0 : stage.width - size, y, size, height)
    }
    mark.fill({ color: markColor, alpha: markAlpha })
  }
}
