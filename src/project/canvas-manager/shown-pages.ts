import { updateDisplayConfig, updateElements, updateSelectedAttributes } from '@/canvas/core/actions/attributes'
import type { CanvasDisplayConfig } from '@/canvas/core/display-config'
import { services } from '@/app/services'
import { TextDisplay } from '@/canvas/scene/display/text'
import type { PageList } from './pages'

/** Questions and requests of the processing values to the canvas. */
export const createShownPages = (pages: PageList) => ({
  /** Ids of the elements of a page of the project; none of other pages. */
  elementIds(pageId = pages.currentId): string[] {
    const elements = pages.canvasOf(pageId)?.elements.find() ?? pages.find(pageId)?.displays ?? []
    return elements.map(({ id }) => id)
  },
  /** Whether a text has letters of single strokes; undefined for all that is no text on the page. */
  hasLineFont(id: string): boolean | undefined {
    const text = pages.canvas?.elements.find({ ids: [id] }).find((display) => display instanceof TextDisplay)
    return text && services.fonts.isLineFont(text.style)
  },
  setDefaults(pageId: string, config: CanvasDisplayConfig): void {
    const canvas = pages.canvasOf(pageId)
    if (canvas) updateDisplayConfig(canvas, { ...config, updateCanvasDisplay: false })
  },
  updateElements(changes: { id: string; config: object }[], pageId?: string): void {
    const canvas = pages.canvasOf(pageId)
    if (canvas) updateElements(canvas, changes)
  },
  /** Shows the selection as it is processed. That is no step of the drawing, and is not undone with it. */
  updateSelected(config: object): void {
    const canvas = pages.canvas
    if (canvas) updateSelectedAttributes(canvas, config, 'selected', { makesStep: false })
  },
})
