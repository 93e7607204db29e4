import type { CanvasDisplayConfig } from '@/canvas/core/display-config'
import type { CanvasPages } from './pages'

/** What the processing data asks of the canvas. */
export const createShownPages = (pages: CanvasPages) => ({
  elementIds: (): string[] => pages.currentCanvas?.getInteractiveElements().map(({ id }) => id) ?? [],
  setDefaults(pageId: string, config: CanvasDisplayConfig): void {
    pages.getCanvas(pageId)?.updateDisplayConfig({ ...config, updateCanvasDisplay: false })
  },
  updateElements(changes: { id: string; config: object }[], pageId?: string): void {
    pages.getCanvas(pageId)?.updateMultiDisplayConfig(changes)
  },
  updateSelected(config: object): void {
    pages.currentCanvas?.updateSelectedAttributes(config)
  },
})
