/*
 * Splits a path into its contours, lets them be edited as separate displays, and joins them into
 * the path again. Starting reads the contours and lays them out as parts in the space of the
 * viewport; selectScope, kept in the order of the outlines, is what join writes back to the path.
 * Deleting and adding contours record steps with their own undo and redo, while starting and
 * ending record the ids needed to build the same contours again. Those ids must survive, since
 * later steps find contours by them.
 */
import { chainMatrices, getMatrixRelativeTo, invertMatrix, PathData } from '@/geometry'
import { SUB_EDIT_MODE } from '../../core/constants'
import type { DisplaySnapshot } from '../../core/history/history'
import type { Display } from '../../scene/display/display'
import { PathDisplay } from '../../scene/display/path'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { PartsMode } from '../parts-mode'

interface StartOptions {
  /** A path, or the id of one. */
  target?: Display | string
  makesStep?: boolean
  /** Steps back and forth give the contours the names that they had. */
  pathIds?: readonly string[]
  /** Makes the path when it was deleted for want of contours. */
  targetJSON?: DisplayAttributes
}

interface EndOptions {
  makesStep?: boolean
  autoSelected?: boolean
}

/** Filled paths with more points than this are joined only when the pointer is lifted. */
const MAX_LIVE_POINTS = 5000

/** The contours of one path are selected, moved and deleted as if each were an element. */
export class CompoundPathMode extends PartsMode<PathDisplay> {
  readonly name = SUB_EDIT_MODE.COMPOUND_PATH_EDIT
  private target: PathDisplay | undefined

  startMode({ target, makesStep = true, pathIds = [], targetJSON }: StartOptions = {}): void {
    const { canvas } = this
    const found = typeof target === 'string' ? canvas.elements.find({ ids: [target] })[0] : target
    this.target = found instanceof PathDisplay ? found : this.createTarget(target, targetJSON)
    // Neither a path nor the attributes to make one: the mode is left at once, and endMode does
    // nothing without a target.
    if (!this.target) return void canvas.modes.updateSubEditMode(null)
    canvas.transformer.selected = []
    const contours = this.readContours(this.target, pathIds)
    this.addContours(contours)
    if (makesStep) {
      // Replaying these options gives the contours the same ids, and makesStep: false keeps the
      // replay from recording a step of its own.
      const data = { target: this.target.id, pathIds: contours.map(({ id }) => id), makesStep: false }
      canvas.history.recordWith([this.target, ...contours], { data })
    }
    // The contours are drawn without a fill, so a filled path stays visible beneath them to show
    // it. An unfilled one would only double their lines.
    this.target.alpha = this.showsFill ? 1 : 0
    this.open(this.target, 0.3)
  }

  endMode({ makesStep = true, autoSelected = true }: EndOptions = {}): void {
    const { canvas, target } = this
    if (!target) return
    const pathIds = this.close()
    this.target = undefined
    // A path that is already gone has nothing to restore, and no step is recorded for it.
    if (target.destroyed) return
    target.alpha = 1
    const { id, isFill, layerColor, layerTag } = target
    const isKept = target.isWorthKeeping()
    if (!isKept) canvas.page.remove([target])
    if (makesStep) {
      // A path without contours is removed below or above this step, so its look is stored here
      // for createTarget to make it anew under the same id.
      const data = { target: id, targetJSON: { isFill, layerColor, layerTag }, pathIds, makesStep: false }
      canvas.history.recordWith(isKept ? [target] : [], { data })
    }
    if (isKept && autoSelected) canvas.selection.set([target])
  }

  private createTarget(id: StartOptions['target'], record?: DisplayAttributes): PathDisplay | undefined {
    if (typeof id !== 'string' || !record) return undefined
    const path = createDisplay(DISPLAY_TYPE.PATH, { ...record, id })
    if (path) this.canvas.page.add([path], { autoSelected: false })
    return path
  }

  /**
   * Gives each contour of the source a display of its own, placed by the source's matrix so that
   * it lies where it did. Names are matched by position: with two ids and three contours, the
   * third gets a new id. The layer and the fill come from the edited path, even when the source is
   * a copied shape.
   */
  private readContours(source: Display, ids: readonly string[] = []): PathDisplay[] {
    const { layerTag, layerColor, isFill } = this.target!
    const matrix = getMatrixRelativeTo(source, this.canvas.viewport)
    const outlines = [...source.toPathData().iterateContoursAsPathData({ unArc: true })]
    return outlines.flatMap((outline, i) => {
      const attributes = { layerTag, layerColor, isFill, ...(ids[i] && { id: ids[i] }) }
      const contour = createDisplay(DISPLAY_TYPE.PATH, { ...attributes, dPath: outline.toString() })
      contour?.setFromMatrix(matrix)
      // An outline that yields no display is left out of the list.
      return contour ?? []
    })
  }

  private addContours(contours: readonly PathDisplay[]): void {
    for (const contour of contours) contour.parseJSON({ name: `Contour ${contour.id.slice(0, 8)}`, enableFill: false })
    this.addParts(contours)
  }

  // The path follows its contours

  private get showsFill(): boolean {
    return !!this.target?.isFill && this.target.enableFill
  }

  onTransformerChange(): void {
    if (!this.showsFill) return
    // The points of all contours count together, because each change joins the whole path anew:
    // three contours of 2000 points make 6000 and wait.
    const points = this.selectScope.reduce((sum, contour) => sum + contour.countGraphicsPoints(), 0)
    if (points < MAX_LIVE_POINTS) this.join()
  }

  protected join(): void {
    const { target, canvas, selectScope } = this
    if (!target || target.destroyed) return
    // Contours may have been moved, turned or scaled on their own. Each goes from its own space to
    // that of the viewport and from there into the path's, whose own matrix stays as it is.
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
    const chosen = this.selectScope.filter((contour) => canvas.selection.displays.includes(contour))
    if (!chosen.length) return
    // Both the snapshot and the order are taken while the contours still exist, as takeOut
    // destroys them; undoing needs the order with the removed ones in it.
    const removed = canvas.history.snapshot(chosen)
    const order = this.selectScope.map(({ id }) => id)
    this.takeOut(removed)
    this.recordStep(removed, order, false)
  }

  /** Shapes and texts join the path by their outlines; pictures have none. */
  addCopies(records: readonly DisplayJSON[]): DisplayJSON[] {
    const { canvas } = this
    const added = records
      .filter(({ type }) => type !== DISPLAY_TYPE.BITMAP)
      .flatMap((record) => canvas.page.create([record], { newIds: true, renewGroups: false }))
      .flatMap((copy) => {
        // The copy needs a place under the viewport for its matrix to be measured against it. It
        // is destroyed as soon as its contours are read.
        canvas.viewport.tempLayer.addChild(copy)
        const contours = this.readContours(copy)
        copy.destroy({ children: true })
        return contours
      })
    if (!added.length) return []
    this.addContours(added)
    const snapshot = canvas.history.snapshot(added)
    this.recordStep(
      snapshot,
      this.selectScope.map(({ id }) => id),
      true,
    )
    this.setSelected(added)
    return canvas.page.toJSON(added)
  }

  /** The names tell the order in which the contours lie with those that came or went. */
  private recordStep(snapshot: DisplaySnapshot, order: readonly string[], isAdded: boolean): void {
    // Looked up when the step runs, not when it is recorded: the mode may have been left and
    // started again since, with another instance holding the contours.
    const current = () => this.canvas.modes.curSubEditMode as CompoundPathMode
    const add = () => current().bringBack(snapshot, order)
    const remove = () => current().takeOut(snapshot)
    // Later steps that are undone find here where what was added has been.
    const steps = isAdded ? { ...snapshot, onUndo: remove, onRedo: add } : { onUndo: add, onRedo: remove }
    this.canvas.history.recordWith([], steps)
  }

  private bringBack({ curAttributes }: DisplaySnapshot, order: readonly string[]) {
    const records = [...curAttributes!.values()] as DisplayJSON[]
    this.addContours(this.canvas.page.create(records, { renewGroups: false }) as PathDisplay[])
    // Returning contours take their old places: with the order a, b, c, a list of a, c, b becomes
    // a, b, c. An id that the order doesn't know gets -1 and goes to the front.
    this.selectScope.sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
    return { skipRedraw: true }
  }

  private takeOut({ curIDs }: DisplaySnapshot) {
    // The selection is emptied first, so that the transformer doesn't hold on to displays that are
    // about to be destroyed.
    this.canvas.transformer.selected = []
    // Contours are matched by id, as those made again by a replayed step are different objects
    // from the ones in the snapshot.
    for (const contour of this.selectScope) if (curIDs!.has(contour.id)) contour.destroy({ children: true })
    this.selectScope = this.selectScope.filter(({ destroyed }) => !destroyed)
    return { skipRedraw: true }
  }

  onDelete(): void {
    this.removeSelected()
  }
}
