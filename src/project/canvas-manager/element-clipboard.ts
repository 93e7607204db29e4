import { sensorsTrack } from '@/app/analytics/sensors-track'
import { services } from '@/app/services'
import { importCopyPasteData } from '@/canvas/core/actions/import'
import { addTextToViewport } from '@/canvas/core/actions/insert'
import { removeSelected } from '@/canvas/core/actions/remove'
import { SUB_EDIT_MODE } from '@/canvas/core/constants'
import { clientPointToViewportPoint } from '@/canvas/core/pointer/picking'
import { DISPLAY_TYPE, type DisplayJSON } from '@/canvas/scene/display/types'
import { DEFAULT_TEXT_STYLE } from '@/canvas/scene/text/style'
import { EventNames } from '@/common/analytics-names'
import type { Point } from '@/geometry'
import { dClipBoard, type ClipboardRecord } from './clipboard'
import type { ElementInsert } from './insert'
import type { PageList } from './pages'
import type { PanelSelection } from './panel-selection'

/** Copies, cuts and pastes elements, also from one project to another. */
export class ElementClipboard {
  constructor(
    private readonly pages: PageList,
    private readonly selection: PanelSelection,
    private readonly insert: ElementInsert,
  ) {}

  /** The selection; on request it goes onto the clipboard too. */
  copy(toClipboard = false): DisplayJSON[] {
    const { canvas } = this.pages
    if (!canvas) return []
    if (canvas.modes.curSubEditModeName === SUB_EDIT_MODE.TEXT_EDIT) {
      dClipBoard.copyContent(canvas.modes.curSubEditMode?.onCopy?.() ?? '')
      return []
    }
    const data = this.pages.records('selected', { texture: true })
    if (toClipboard && data.length) dClipBoard.copyContent(this.record(data))
    return data
  }

  cut(): void {
    const canvas = this.pages.requireCanvas()
    if (canvas.modes.curSubEditModeName === SUB_EDIT_MODE.TEXT_EDIT)
      return dClipBoard.copyContent(canvas.modes.curSubEditMode?.onCut?.() ?? '')
    this.copy(true)
    removeSelected(canvas)
  }

  private record(data: DisplayJSON[]): ClipboardRecord {
    const canvas = this.pages.requireCanvas()
    return {
      canvasId: this.pages.currentId,
      projectId: services.projectStore.currentId,
      data,
      groupTags: [...canvas.selection.groupTags],
      pasteGroupMap: canvas.selection.groupRecords(),
    }
  }

  /** Pastes at a point of the screen, or where the copied elements lie. */
  async paste(point?: Point): Promise<void> {
    const canvas = this.pages.requireCanvas()
    const clipboard = await dClipBoard.pasteContent()
    const at = point && clientPointToViewportPoint(canvas, point)
    if (clipboard.type === 'json' && clipboard.content) this.pasteElements(clipboard.content, at)
    if (clipboard.type === 'image') await this.insert.file(clipboard.content)
    if (clipboard.type === 'text') {
      if (canvas.modes.curSubEditModeName === SUB_EDIT_MODE.TEXT_EDIT)
        return canvas.modes.curSubEditMode?.onPaste?.(clipboard.content)
      const text = { text: clipboard.content, style: { ...DEFAULT_TEXT_STYLE } }
      await services.fonts.preloadTextGlyphs(text)
      addTextToViewport(canvas, at ? { offsetX: at.x, offsetY: at.y } : {}, { type: DISPLAY_TYPE.TEXT, ...text })
    }
  }

  private pasteElements(record: ClipboardRecord, at?: Point): void {
    let { data } = record
    if (at && data.length) {
      const left = Math.min(...data.map(({ x }) => x))
      const top = Math.min(...data.map(({ y }) => y))
      data = data.map((display) => ({ ...display, x: display.x + at.x - left, y: display.y + at.y - top }))
    }
    this.put({ ...record, data })
  }

  /** A copy beside the original. */
  duplicate(distance = 4): void {
    const data = this.pages.records('selected', { texture: true }).map((display) => ({
      ...display,
      x: display.x + distance,
      y: display.y + distance,
    }))
    if (data.length) this.put(this.record(data), true)
  }

  put({ data, groupTags, pasteGroupMap, ...from }: ClipboardRecord, isDuplicate = false): void {
    const { projectId } = this.record([])
    let pasteSource = from.canvasId === this.pages.currentId ? 'sameCanvasMenu' : 'differentCanvas'
    if (from.projectId !== projectId) pasteSource = 'crossProject'
    if (isDuplicate) pasteSource = 'sameCanvasHotKey'
    const source = isDuplicate || this.selection.count ? 'elementClick' : 'noElementClick'
    const name = [...new Set(data.map(({ type }) => type))]
    sensorsTrack(EventNames.buttonClick, { elementId: 'paste', source, pasteSource, name })
    importCopyPasteData(this.pages.requireCanvas(), data, { groupTags, pasteGroupMap })
  }
}
