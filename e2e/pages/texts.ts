import { Container } from 'pixi.js'
import { CanvasApplication, worldMatrix } from '@/canvas/renderer'
import type { PathDisplay } from '@/canvas/scene/display/path'
import { TextDisplay } from '@/canvas/scene/display/text'
import type { DisplayAttributes } from '@/canvas/scene/display/types'
import { TextLayout } from '@/canvas/scene/text/layout'
import { TextMetricsHandle } from '@/canvas/scene/text/metrics-handle'
import { DEFAULT_TEXT_STYLE } from '@/canvas/scene/text/style'
import { parseSVGTextElement } from '@/canvas/scene/text/svg-text'
import type { FontData, TextStyle } from '@/canvas/scene/text/types'

const app = new CanvasApplication({ width: 800, height: 600, antialias: true, autoStart: false })
document.body.append(app.canvas)
const viewport = new Container({ isRenderGroup: true })
app.stage.addChild(viewport)

/** The glyphs of one font for all texts. */
export function useFont(fontData: FontData): void {
  TextLayout.measureText = () => fontData
}

const style = (values: Partial<TextStyle>) => ({ style: values as TextStyle })

function addText(record?: DisplayAttributes): TextDisplay {
  return viewport.addChild(new TextDisplay(record))
}

/** How many letters stay the same displays when a text becomes another. */
export function countKeptLetters(from: string, change: DisplayAttributes): [kept: number, all: number] {
  const text = addText({ text: from })
  const before = new Set(text.displays)
  text.parseJSON(change)
  return [text.displays.filter((letter) => before.has(letter)).length, text.displays.length]
}

/** The outlines of a text whose record brings only some of them. */
export function outlinesOf(text: string, brought: Record<string, string>): string[] {
  const { glyphData, fontInfo } = TextLayout.measureText({ ...DEFAULT_TEXT_STYLE, text })!
  const own = Object.entries(brought).map(([char, dPath]) => [char, { ...glyphData[char], dPath }])
  const display = addText({ text, fontData: { fontInfo, glyphData: Object.fromEntries(own) } })
  return display.displays.map((letter) => (letter as PathDisplay).dPath)
}

export function resize() {
  const text = addText()
  text.scale.set(2, 1)
  text.parseJSON(style({ fontSize: 36 }))
  const smaller = [text.scale.x, text.scale.y]
  text.scale.set(1, 2)
  text.transformCommit()
  return { smaller, fontSize: text.style.fontSize }
}

/** How far the left end, the middle and the right end of a text move while it grows. */
export function grow(align: string): number[] {
  const text = addText({ text: 'HH', x: 50, y: 40, angle: 30, ...style({ align, fontSize: 20 }) })
  const ends = () => {
    const { a, b, tx, ty } = worldMatrix(text)
    return [0, 0.5, 1].map((share) => {
      const x = text.metrics.advWidth * share
      return { x: a * x + tx, y: b * x + ty }
    })
  }
  const before = ends()
  text.parseJSON({ text: 'HHHHH' })
  text.applyTextAnchorFixup()
  return ends().map(({ x, y }, i) => Math.round(Math.hypot(x - before[i].x, y - before[i].y)))
}

export function isKept(text: string, isEditing: boolean): boolean {
  const display = addText({ text })
  display.isEditing = isEditing
  return display.isWorthKeeping()
}

/** Milliseconds of script for each of the last keys, the frame included, while a text is written in its middle. */
export function type(text: string, measured: number): number[] {
  const { gl } = app.renderer
  const display = addText({ text: '', ...style({ fontSize: 12, curveY: 10 }) })
  const times: number[] = []
  for (let i = 1; i <= text.length; i++) {
    // What is still being drawn is not this key's work.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
    const started = performance.now()
    display.parseJSON({ text: text.slice(0, i / 2) + text.slice(-Math.ceil(i / 2)) })
    display.applyTextAnchorFixup()
    void new TextMetricsHandle(display).metrics
    display.toJSON(viewport)
    app.render()
    times.push(performance.now() - started)
  }
  return times.slice(-measured)
}

/** Where the pieces of an imported text begin, and what they say. */
export function importText(svg: string): [text: string, x: number, y: number, size: number, angle: number][] {
  const host = document.createElement('div')
  host.innerHTML = `<svg xmlns="http://www.w3.org/2000/svg" font-family="Lato" font-size="10">${svg}</svg>`
  document.body.append(host)
  const pieces = new Container<TextDisplay>()
  parseSVGTextElement(host.querySelector('text')!, pieces, () => undefined)
  host.remove()
  return pieces.children.map(
    ({ text, x, y, scale, angle }) => [text, ...[x, y, scale.y * 25.4, angle].map(Math.round)] as never,
  )
}
