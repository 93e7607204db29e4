import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import {
  BOOL_OP,
  BOOL_OP_MODE,
  drawBoolResult,
  getBoolEleInfo,
  getTextWeldInfo,
  type BoolOp,
  type BoolOpMode,
} from '@/canvas/core/actions/combine'
import { makeCompoundPath } from '@/canvas/core/actions/compound-path'
import { getCanvasData, type CanvasDataItem, type CanvasDataOptions } from '@/canvas/core/export/job-data'
import { getDisplaysShot } from '@/canvas/core/export/shots'
import type { BackdropOptions } from '@/canvas/core/viewport/backdrop'
import type { GridOptions } from '@/canvas/core/viewport/grid'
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
    const align = isPad() ? VIEWPORT_ALIGN.AUTO : VIEWPORT_ALIGN.TOP_LEFT
    canvas?.viewport.resizeWorld(width, height, align, gridOption ?? { cellSize2: 100 })
    canvas?.viewport.updateBackgroundImage({ angle, offsetX, offsetY, bgMaskSize })
    this.noticeCoverDelay(AREA_COVER_DELAY)
  }

  markClearFn(options: PositionPickerOptions): ((confirms?: boolean) => void) | undefined {
    return this.currentCanvas?.viewport.setupAssistantEle(options)
  }

  changeAutoSnapping(isSuspended = false): void {
    const enableAdsorb = !isSuspended && services.settingManager.enable_snapping.value
    this.currentCanvas?.plugins.find('guideLine')?.updateConfig?.({ enableAdsorb })
  }

  // Jobs

  /** The whole project as a file holds it. */
  async toJson(): Promise<ProjectData> {
    const { assembleProject } = await import('../files/assemble-project')
    return structuredClone(await assembleProject())
  }

  async getCanvasData(options?: CanvasDataOptions): Promise<CanvasDataItem[]> {
    return getCanvasData(this.requireCanvas(), options)
  }

  getSpecifiedDisplaysShotById({ displayIds, ...options }: { displayIds: string[]; scaleNum?: number }) {
    const canvas = this.currentCanvas
    return canvas && getDisplaysShot(canvas, canvas.elements.find({ ids: displayIds }), options)
  }

  /** What processing data needs to know of the page. */
  get canvasDisplays(): Pick<DisplayJSON, 'id' | 'type' | 'isFill'>[] {
    return this.exportCanvasJSON(false).map(({ id, type, isFill }) => ({ id, type, isFill }))
  }

  /** A closed line around elements, or around all. */
  async extractContours(ids?: string[]): Promise<string> {
    const canvas = this.currentCanvas
    const displays = canvas?.elements.find({ ids: ids?.length ? ids : undefined }) ?? []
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
    const info = getBoolEleInfo(canvas, op, canvas.selection.displays, { mode })
    if (!info) return ''
    const { isFill, layerColor, layerTag, visible, inheritAttr } = info
    const { dPath, fillRule } = await this.computeBool(op, info)
    if (!dPath) return ''
    canvas.page.remove(info.selectedIds)
    const attributes = { isFill, layerColor, layerTag, visible, inheritAttr, ...(fillRule && { fillRule }) }
    drawBoolResult(canvas, op, dPath, attributes)
    return dPath
  }

  /** Turns the selected text into one path. */
  async textWeld(): Promise<void> {
    const canvas = this.requireCanvas()
    const weld = getTextWeldInfo(canvas, BOOL_OP.UNION, undefined, { mode: this.boolMode })
    if (!weld) return
    const { pathJSON } = weld
    const [text] = canvas.elements.find({ ids: [pathJSON.sourceId!] })
    const { style } = text.toJSON(canvas.viewport)
    // Single lines enclose no area that could be united.
    const { dPath, fillRule } = SINGLE_LINE.test(style?.fontSubfamily ?? '')
      ? { dPath: '', fillRule: undefined }
      : await this.computeBool(BOOL_OP.UNION, weld)
    if (!dPath) return void makeCompoundPath(canvas)
    canvas.page.remove([text])
    drawBoolResult(canvas, BOOL_OP.UNION, dPath, { ...pathJSON, ...(fillRule && { fillRule }) })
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
