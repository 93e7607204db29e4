import { chainMatrices, getMatrixRelativeTo, invertMatrix, PathData } from '@/geometry'
import { SUB_EDIT_MODE } from '../../core/constants'
import type { DCanvas } from '../../core/d-canvas'
import type { DisplaySnapshot } from '../../core/history/log'
import type { SubEditMode } from '../../core/modes'
import type { CanvasPlugin } from '../../core/plugins/plugin'
import type { Display } from '../../scene/display/display'
import { PathDisplay } from '../../scene/display/path'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'

interface StartOptions {
  /** A path, or the id of one. */
  target?: Display | string
  willRecord?: boolean
  /** Steps back and forth give the contours the names that they had. */
  pathIds?: readonly string[]
  /** Makes the path when it was deleted for want of contours. */
  targetJSON?: DisplayAttributes
}

interface EndOptions {
  willRecord?: boolean
  autoSelected?: boolean
}

/** Filled paths with more points than this are joined only when the pointer is lifted. */
const MAX_LIVE_POINTS = 5000

/** The contours of one path are selected, moved and deleted as if each were an element. */
export class CompoundPathMode implements SubEditMode, CanvasPlugin {
  readonly name = SUB_EDIT_MODE.COMPOUND_PATH_EDIT
  /** The contours: nothing else can be selected meanwhile. */
  selectScope: PathDisplay[] = []
  private target: PathDisplay | undefined

  constructor(private readonly canvas: DCanvas) {}

  startMode({ target, willRecord = true, pathIds = [], targetJSON }: StartOptions = {}): void {
    const { canvas } = this
    const found = typeof target === 'string' ? canvas.getInteractiveElements({ ids: [target] })[0] : target
    this.target = found instanceof PathDisplay ? found : this.createTarget(target, targetJSON)
    if (!this.target) return void canvas.updateSubEditMode(null)
    canvas.transformer.selected = []
    const contours = this.splitTarget(this.target, pathIds)
    if (willRecord) {
      const data = { target: this.target.id, pathIds: contours.map(({ id }) => id), willRecord: false }
      canvas.recordOperationLogWithProps([this.target, ...contours], { data })
    }
    // The path itself stays where it is, so that the page can be saved at any time.
    canvas.viewport.displayLayer.alpha = 0.3
    this.target.alpha = this.showsFill ? 1 : 0
    canvas.registerPlugin(this)
  }

  endMode({ willRecord = true, autoSelected = true }: EndOptions = {}): void {
    const { canvas, target } = this
    if (!target) return
    this.join()
    const contours = this.selectScope
    this.selectScope = []
    this.target = undefined
    canvas.unRegisterPlugin(this)
    canvas.transformer.selected = []
    for (const contour of contours) contour.destroy({ children: true })
    canvas.viewport.displayLayer.alpha = 1
    if (target.destroyed) return
    target.alpha = 1
    const { id, isFill, layerColor, layerTag } = target
    const isKept = target.isVaild()
    if (!isKept) canvas.removeElements([target])
    if (willRecord) {
      const pathIds = contours.map((contour) => contour.id)
      const data = { target: id, targetJSON: { isFill, layerColor, layerTag }, pathIds, willRecord: false }
      canvas.recordOperationLogWithProps(isKept ? [target] : [], { data })
    }
    if (isKept && autoSelected) canvas.executeSelect([target])
  }

  private createTarget(id: StartOptions['target'], record?: DisplayAttributes): PathDisplay | undefined {
    if (typeof id !== 'string' || !record) return undefined
    const path = createDisplay(DISPLAY_TYPE.PATH, { ...record, id })
    if (path) this.canvas.addDisplaysToLayer([path], { autoSelected: false })
    return path
  }

  private splitTarget(target: PathDisplay, ids: readonly string[]): PathDisplay[] {
    const { layerTag, layerColor, isFill } = target
    const matrix = getMatrixRelativeTo(target, this.canvas.viewport)
    const outlines = [...target.toPathData().iterateContoursAsPathData({ unArc: true })]
    const contours = outlines.flatMap((outline, i) => {
      const attributes = { layerTag, layerColor, isFill, zOrder: i + 1, ...(ids[i] && { id: ids[i] }) }
      const contour = createDisplay(DISPLAY_TYPE.PATH, { ...attributes, dPath: outline.toString() })
      contour?.setFromMatrix(matrix)
      return contour ?? []
    })
    this.addContours(contours)
    return contours
  }

  private addContours(contours: readonly PathDisplay[]): void {
    for (const contour of contours) {
      contour.parseJSON({ name: `Contour ${contour.id.slice(0, 8)}`, enableFill: false })
      this.canvas.viewport.tempLayer.addChild(contour)
    }
    this.selectScope = [...this.selectScope, ...contours]
  }

  // The path follows its contours

  private get showsFill(): boolean {
    return !!this.target?.isFill && this.target.enableFill
  }

  onTransformerChange(): void {
    if (!this.showsFill) return
    const points = this.selectScope.reduce((sum, contour) => sum + contour.countGraphicsPoints(), 0)
    if (points < MAX_LIVE_POINTS) this.join()
  }

  onTransformerCommit(): void {
    this.join()
  }

  private join(): void {
    const { target, canvas, selectScope } = this
    if (!target || target.destroyed) return
    const toTarget = invertMatrix(getMatrixRelativeTo(target, canvas.viewport))
    const path = new PathData()
    for (const contour of selectScope) {
      const matrix = chainMatrices(getMatrixRelativeTo(contour, canvas.viewport), toTarget)
      path.addCommands(contour.toPathData().transform(matrix).commands)
    }
    target.updatePath({ dPath: path.toString() })
  }

  // What the canvas hands on

  removeSelected(): void {
    const { canvas } = this
    const chosen = this.selectScope.filter((contour) => canvas.selected.includes(contour))
    if (!chosen.length) return
    const removed = canvas.snapshotDisplays(chosen)
    const order = this.selectScope.map(({ id }) => id)
    this.takeOut(removed)
    this.join()
    const current = () => canvas.modeManager.curSubEditMode as CompoundPathMode
    const steps = { onUndo: () => current().bringBack(removed, order), onRedo: () => current().takeOut(removed) }
    canvas.recordOperationLogWithProps([], steps)
  }

  private bringBack({ curAttributes }: DisplaySnapshot, order: readonly string[]) {
    const records = [...curAttributes!.values()] as DisplayJSON[]
    this.addContours(this.canvas.createDisplayByJSON(records, false, false) as PathDisplay[])
    this.selectScope.sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
    this.selectScope.forEach((contour, i) => (contour.zOrder = i + 1))
    return { skipRedraw: true }
  }

  private takeOut({ curIDs }: DisplaySnapshot) {
    this.canvas.transformer.selected = []
    for (const contour of this.selectScope) if (curIDs!.has(contour.id)) contour.destroy({ children: true })
    this.selectScope = this.selectScope.filter(({ destroyed }) => !destroyed)
    return { skipRedraw: true }
  }

  onDelete(): void {
    this.removeSelected()
  }

  setSelected(displays: Display[]): void {
    this.canvas.transformer.selected = displays
  }

  selectAll(): void {
    this.setSelected(this.selectScope)
  }

  afterUndo(): void {
    this.join()
  }

  afterRedo(): void {
    this.afterUndo()
  }

  onEsc(): void {
    this.canvas.updateSubEditMode(null)
  }
}
