import { appLogger } from '@/app/log/app-logger'
import {
  BOOL_OP,
  BOOL_OP_MODE,
  drawBoolResult,
  getBoolEleInfo,
  getTextWeldInfo,
  type BoolElementInfo,
  type BoolOp,
  type BoolOpMode,
  type PathOpRequest,
} from '@/canvas/core/actions/combine'
import { makeCompoundPath } from '@/canvas/core/actions/compound-path'
import { readOutlineSource } from '@/canvas/tools/outline'
import type { FillRule } from '@/geometry'
import { WorkerManager } from '@/workers/framework/worker-manager'
import { getOutlinePath } from './outline-path'
import type { PageList } from './pages'

const SINGLE_LINE = /single ?line/i

/** Makes new outlines of those that there are. */
export class ShapeCombiner {
  constructor(private readonly pages: PageList) {}

  /** A closed line around elements, or around all. */
  async outline(ids?: string[]): Promise<string> {
    const { canvas } = this.pages
    const displays = canvas?.elements.find({ ids: ids?.length ? ids : undefined }) ?? []
    if (!canvas || !displays.length) return ''
    const distance = 0.1
    return getOutlinePath(await readOutlineSource(canvas, displays, distance), distance, { addBitmapInner: false })
  }

  /** Answers the new outline; empty when nothing came of it. */
  async combine(op: BoolOp): Promise<string> {
    const canvas = this.pages.requireCanvas()
    const mode = this.mode
    const info = getBoolEleInfo(canvas, op, canvas.selection.displays, { mode })
    if (!info) return ''
    const { isFill, layerColor, layerTag, visible, inheritAttr } = info
    const { dPath, fillRule } = await this.compute(op, info.pathOpData, info)
    if (!dPath) return ''
    canvas.page.remove(info.selectedIds)
    const attributes = { isFill, layerColor, layerTag, visible, inheritAttr, ...(fillRule && { fillRule }) }
    drawBoolResult(canvas, op, dPath, attributes)
    return dPath
  }

  /** Turns the selected text into one path. */
  async weld(): Promise<void> {
    const canvas = this.pages.requireCanvas()
    const weld = getTextWeldInfo(canvas, BOOL_OP.UNION, undefined, { mode: this.mode })
    if (!weld) return
    const { pathJSON, pathOpData, info } = weld
    const [text] = canvas.elements.find({ ids: [pathJSON.sourceId!] })
    const { style } = text.toJSON(canvas.viewport)
    // Single lines enclose no area that could be united.
    const { dPath, fillRule } = SINGLE_LINE.test(style?.fontSubfamily ?? '')
      ? { dPath: '', fillRule: undefined }
      : await this.compute(BOOL_OP.UNION, pathOpData, info)
    if (!dPath) return void makeCompoundPath(canvas)
    canvas.page.remove([text])
    drawBoolResult(canvas, BOOL_OP.UNION, dPath, { ...pathJSON, ...(fillRule && { fillRule }) })
  }

  private get mode(): BoolOpMode {
    const { BOOL_OP_MODE: wanted } = globalThis as { BOOL_OP_MODE?: string }
    return wanted === BOOL_OP_MODE.clipper ? BOOL_OP_MODE.clipper : BOOL_OP_MODE.exact
  }

  /**
   * Has a worker combine curves, or polygons where there are no curves. A task that is still under way gives way to the
   * new one.
   */
  private async compute(
    op: BoolOp,
    curves: PathOpRequest | undefined,
    polygons: BoolElementInfo | undefined,
  ): Promise<{ dPath: string; fillRule?: FillRule }> {
    try {
      if (curves) {
        if (WorkerManager.skPathWorker.isBusy) WorkerManager.destroySkPathHelper()
        return (await WorkerManager.skPathWorker.boolOp(curves)) ?? { dPath: '' }
      }
      if (!polygons) return { dPath: '' }
      return { dPath: await WorkerManager.clipperWorker.boolCalculate({ type: op, info: polygons }) }
    } catch (error) {
      appLogger.error('shapes were not combined', error)
      return { dPath: '' }
    }
  }
}
