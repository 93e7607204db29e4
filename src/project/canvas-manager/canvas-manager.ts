import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import type { BackdropOptions } from '@/canvas/core/viewport/backdrop'
import type { GridOptions } from '@/canvas/core/viewport/grid'
import type { CanvasDataItem, CanvasDataOptions } from '@/canvas/core/job-data'
import { BOOL_OP, BOOL_OP_MODE, type BoolOp, type BoolOpMode } from '@/canvas/core/path-ops'
import { VIEWPORT_ALIGN } from '@/canvas/core/viewport/placement'
import type { DisplayJSON } from '@/canvas/scene/display/types'
import { readOutlineSource } from '@/canvas/tools/outline'
import type { PositionPickerOptions } from '@/canvas/core/viewport/position-picker'
import { isPad } from '@/kit'
import { WorkerManager } from '@/workers/framework/worker-manager'
import type { ProjectData } from '../files/project-file'
import { InsertPaste } from './insert-paste'
import { getOutlinePath } from './outline-path'
import { createShownPages } from './shown-pages'

const AREA_COVER_DELAY = 200
const SINGLE_LINE = /single ?line/i

interface AreaRequest {
  canvasId: string
  option: BackdropOptions & { gridOption?: Partial<GridOptions> }
}

/** Through which all screens work with the open project's pages. */
export class CanvasManager extends InsertPaste {
  readonly shownPages = createShownPages(this)
  /** Nothing comes onto the canvas while the user draws above it. */
  isCovered = false

  // The machine

  /** Its work area has changed. */
  updateCanvasArea({ canvasId, option }: AreaRequest): void {
    const { width, height, gridOption, angle = 0, offsetX, offsetY, bgMaskSize } = option
    const canvas = this.getCanvas(canvasId)
    canvas?.resizeViewport({
      viewportWidth: width,
      viewportHeight: height,
      scaleMode: isPad() ? VIEWPORT_ALIGN.AUTO : VIEWPORT_ALIGN.TOP_LEFT,
      gridOption: gridOption ?? { cellSize2: 100 },
    })
    canvas?.updateBackdrop({ angle, offsetX, offsetY, bgMaskSize })
    this.noticeCoverDelay(AREA_COVER_DELAY)
  }

  markClearFn(options: PositionPickerOptions): ((confirms?: boolean) => void) | undefined {
    return this.currentCanvas?.setupAssistantEle(options)
  }

  changeAutoSnapping(isSuspended = false): void {
    const enableAdsorb = !isSuspended && services.settingManager.enable_snapping.value
    this.currentCanvas?.getPluginByName('guideLine')?.updateConfig?.({ enableAdsorb })
  }

  // Jobs

  /** The whole project as a file holds it. */
  async toJson(): Promise<ProjectData> {
    const { assembleProject } = await import('../files/assemble-project')
    return structuredClone(await assembleProject())
  }

  async getCanvasData(options?: CanvasDataOptions): Promise<CanvasDataItem[]> {
    return this.requireCanvas().getCanvasData(options)
  }

  getSpecifiedDisplaysShotById(options: { displayIds: string[]; scaleNum?: number }) {
    return this.currentCanvas?.getSpecifiedDisplaysShotById(options)
  }

  /** What processing data needs to know of the page. */
  get canvasDisplays(): Pick<DisplayJSON, 'id' | 'type' | 'isFill'>[] {
    return this.exportCanvasJSON(false).map(({ id, type, isFill }) => ({ id, type, isFill }))
  }

  /** A closed line around elements, or around all. */
  async extractContours(ids?: string[]): Promise<string> {
    const canvas = this.currentCanvas
    const displays = canvas?.getInteractiveElements({ ids: ids?.length ? ids : undefined }) ?? []
    if (!canvas || !displays.length) return ''
    const distance = 0.1
    return getOutlinePath(await readOutlineSource(canvas, displays, distance), distance, { addBitmapInner: false })
  }

  disabledImportToCanvas(): boolean {
    return this.isCovered
  }

  isImportTest(): boolean {
    return false
  }

  // Combining shapes

  private get boolMode(): BoolOpMode {
    const { BOOL_OP_MODE: wanted } = globalThis as { BOOL_OP_MODE?: string }
    return wanted === BOOL_OP_MODE.clipper ? BOOL_OP_MODE.clipper : BOOL_OP_MODE.exact
  }

  /** Answers the new outline; empty when nothing came of it. */
  async combine(op: BoolOp): Promise<string> {
    const canvas = this.requireCanvas()
    const mode = this.boolMode
    const info = canvas.getBoolEleInfo(op, canvas.selected, { mode })
    if (!info) return ''
    const { isFill, layerColor, layerTag, visible, inheritAttr } = info
    const { dPath, fillRule } = await this.computeBool(op, info)
    if (!dPath) return ''
    canvas.removeElements(info.selectedIds, false)
    const attributes = { isFill, layerColor, layerTag, visible, inheritAttr, ...(fillRule && { fillRule }) }
    canvas.drawBoolResult(op, dPath, attributes)
    return dPath
  }

  /** Turns the selected text into one path. */
  async textWeld(): Promise<void> {
    const canvas = this.requireCanvas()
    const weld = canvas.getTextWeldInfo(BOOL_OP.UNION, undefined, { mode: this.boolMode })
    if (!weld) return
    const { pathJSON } = weld
    const [text] = canvas.getInteractiveElements({ ids: [pathJSON.sourceId!] })
    const { style } = canvas.getDisplayJSON(text)
    // Single lines enclose no area that could be united.
    const { dPath, fillRule } = SINGLE_LINE.test(style?.fontSubfamily ?? '')
      ? { dPath: '', fillRule: undefined }
      : await this.computeBool(BOOL_OP.UNION, weld)
    if (!dPath) return void canvas.makeCompoundPath()
    canvas.removeElements([text], false)
    canvas.drawBoolResult(BOOL_OP.UNION, dPath, { ...pathJSON, ...(fillRule && { fillRule }) })
  }

  /** A task that is still under way gives way to the new one. */
  private async computeBool(op: BoolOp, { pathOpData, ...rest }: any): Promise<{ dPath: string; fillRule?: any }> {
    try {
      if (!pathOpData) {
        const info = rest.info ?? rest
        return { dPath: await WorkerManager.clipperWorker.boolCalculate({ type: op, info }) }
      }
      if (WorkerManager.skPathWorker.isBusy) WorkerManager.destroySkPathHelper()
      return (await WorkerManager.skPathWorker.boolOp(pathOpData)) ?? { dPath: '' }
    } catch (error) {
      appLogger.error('shapes were not combined', error)
      return { dPath: '' }
    }
  }
}

export const dCanvasManager = new CanvasManager()
