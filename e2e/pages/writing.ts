import { removeSelected as removeSelectedOf } from '@/canvas/core/actions/remove'
import type { DCanvas } from '@/canvas/core/d-canvas'
import { TextDisplay } from '@/canvas/scene/display/text'
import { TextLayout } from '@/canvas/scene/text/layout'
import type { FontData } from '@/canvas/scene/text/types'
import { registerTextEditing } from '@/canvas/tools/text'
import type { TextEditor } from '@/canvas/tools/text/text-editor'
import './canvas'

export { add, onScreen, records, reset, selectedIds, undo } from './canvas'

const { canvas } = window as unknown as { canvas: DCanvas }
registerTextEditing(canvas)

/** The glyphs of one font for all texts; those of some characters, or others in their place, come a moment later. */
export function useFont(fontData: FontData, late = '', first: FontData['glyphData'] = {}): void {
  const glyphData = { ...fontData.glyphData }
  for (const char of late) delete glyphData[char]
  Object.assign(glyphData, first)
  TextLayout.measureText = () => ({ ...fontData, glyphData: { ...glyphData } })
  TextLayout.preloadFontAndGlyphs = async () => {
    await new Promise((resolve) => setTimeout(resolve, 50))
    for (const char of late) glyphData[char] = fontData.glyphData[char]
  }
}

/** Picks the tool for texts: the next tap begins one. */
export const pickTool = (): void => canvas.modes.updateEditMode('TEXT')

export const redo = (): void => canvas.history.redo()
export const removeSelected = (): void => removeSelectedOf(canvas)
export const paste = (text: string): void => canvas.modes.curSubEditMode?.onPaste?.(text)

const texts = () => canvas.elements.find().filter((display) => display instanceof TextDisplay)

/** What there is to read, with "|" for the caret or around the selection, in the text that is written. */
export function read(): string[] {
  const editor = canvas.modes.curSubEditMode?.editor as TextEditor | undefined
  return texts().map((display) => {
    if (editor?.target !== display) return display.text
    const { start, end } = editor.selection
    const { text } = display
    return `${text.slice(0, start)}|${start === end ? '' : `${text.slice(start, end)}|`}${text.slice(end)}`
  })
}

/** The middle of a character's left or right half, on the page. */
export function placeOf(index: number, half: 'left' | 'right' = 'left'): { x: number; y: number } {
  const text = texts()[0]
  const char = text.metrics.lineMetrics.map(({ charMetrics }) => charMetrics.get(index)).find(Boolean)!
  const [topLeft, topRight, , bottomLeft] = char.emBox.toPoints()
  const share = half === 'left' ? 0.25 : 0.75
  const middle = (from: number, to: number, down: number) => from + (to - from) * share + (down - from) / 2
  const at = text.toGlobal({
    x: middle(topLeft.x, topRight.x, bottomLeft.x),
    y: middle(topLeft.y, topRight.y, bottomLeft.y),
  })
  return { x: at.x, y: at.y }
}

/** Where the knob lies that bends the text, and what it has made of it. */
export function curve(): { x: number; y: number; isShown: boolean; curveX: number; curveY: number } {
  canvas.app.render()
  const knob = canvas.app.stage.getChildByLabel('textCurve')!.children[1]
  const { curveX, curveY } = texts()[0].style
  return { x: knob.x, y: knob.y, isShown: knob.visible, curveX, curveY }
}
