import {
  createMatrix,
  prependWorldTransformToAll,
  rotationAbout,
  translation,
  type Matrix2D,
  type Point,
  type Rect,
} from '@/geometry'
import type { Display } from '../scene/display/display'
import { groupByGroupTag } from '../scene/display/groups'
import type { DisplayAttributes } from '../scene/display/types'
import { applyDisplayJSON } from '../scene/json/apply'
import { AlignController, ALIGN_TYPE } from './align'
import { CANVAS_EVENT, SUB_EDIT_MODE, TRANSFORMER_EVENT } from './constants'
import type { CanvasDisplayConfig } from './display-config'
import type { DisplayQuery } from './displays'
import { CanvasSelection } from './selection'
import { FLAT } from './transformer/gestures'
import type { HandleMode } from './transformer/options'
import type { LayerMap } from './z-order'

export interface AttributeUpdate extends DisplayAttributes {
  textsFixupAnchor?: DisplayQuery
  layerAttributes?: { layerTag?: string; name?: string; visible?: boolean; orderData?: LayerMap }
}

interface UpdateOptions {
  displayObjectsQuery?: DisplayQuery
  displaysAsGroup?: boolean
  needRecordOperationLog?: boolean
}

type Changing = Display & { transformCommit?(): void; applyTextAnchorFixup?(): void }

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** Changes displays by values, as a panel gives them. */
export class CanvasAttributes extends CanvasSelection {
  readonly alignController = new AlignController()

  updateDisplayObjectsAttributes(update: AttributeUpdate, options: UpdateOptions = {}): void {
    const { displayObjectsQuery = 'all', displaysAsGroup = false, needRecordOperationLog = true } = options
    const displays = this.getViewportDisplayObjects(displayObjectsQuery)
    const { layerAttributes, textsFixupAnchor, x, y, width, height, angle, ...plain } = update
    if (layerAttributes) this.updateLayers(layerAttributes)
    const hasGeometry = [x, y, width, height, angle].some(isNumber)
    if (displays.length && hasGeometry) {
      const units = displaysAsGroup ? [displays] : groupByGroupTag(displays).map((unit) => [unit].flat())
      for (const unit of units) this.placeUnit(unit, { x, y, width, height, angle })
      for (const display of displays as Changing[]) display.transformCommit?.()
    }
    if (Object.keys(plain).length) for (const display of displays) applyDisplayJSON(display, plain, this.viewport)
    if ('enableTransform' in plain) this.refreshLockStyle()
    if (textsFixupAnchor) this.applyTextAnchorFixup(textsFixupAnchor)
    if (displays.length && ('layerTag' in plain || 'layerColor' in plain)) {
      const all = this.getInteractiveElements()
      this.ensureLayers(all)
      this.dropUnusedLayers(all)
      this.refreshDisplaysAttr(all)
    }
    if (displays.length) this.transformer.updateGroupBounds()
    this.tellChange(update)
    if (needRecordOperationLog) this.recordOperationLog(...displays)
    if (displays.length) this.emitTransformerCommit()
  }

  private updateLayers({ layerTag, name, visible, orderData }: NonNullable<AttributeUpdate['layerAttributes']>): void {
    if (orderData) this.layerMap = { ...orderData }
    else if (layerTag && this.layerMap[layerTag]) {
      const layer = this.layerMap[layerTag]
      this.layerMap = {
        ...this.layerMap,
        [layerTag]: { ...layer, name: name ?? layer.name, visible: visible ?? layer.visible },
      }
      if (name !== undefined) this.layerNamesRecord[layerTag] = name
    }
    if (visible === undefined) return
    this.refreshVisibleState(this.getInteractiveElements())
    // A frame around nothing would only confuse.
    const shown = this.selected.filter((display) => display.visible)
    if (!visible && shown.length < this.selected.length) this.executeSelect(shown, this.selectedGroupTags)
  }

  /** Sizes, moves and turns displays that belong together; measures are those of their upright box. */
  private placeUnit(unit: Display[], { x, y, width, height, angle }: Partial<Rect> & { angle?: number }): void {
    const scale = this.viewportScaled
    const apply = (matrix: Matrix2D) => prependWorldTransformToAll(unit, matrix)
    const inWorld = () => this.viewport.getGroupBounds(unit, true)
    const onStage = () => this.viewport.getGroupBounds(unit)
    if (isNumber(width) || isNumber(height)) {
      const old = inWorld()
      let sx = isNumber(width) && old.width > FLAT ? width / old.width : 1
      let sy = isNumber(height) && old.height > FLAT ? height / old.height : 1
      if (unit.some(({ lockRatio }) => lockRatio)) sx = sy = isNumber(width) && old.width > FLAT ? sx : sy
      const fixed = onStage()
      if (sx > 0 && sy > 0) apply(createMatrix(sx, 0, 0, sy, fixed.x * (1 - sx), fixed.y * (1 - sy)))
    }
    if (isNumber(x) || isNumber(y)) {
      const old = inWorld()
      apply(translation(((x ?? old.x) - old.x) * scale, ((y ?? old.y) - old.y) * scale))
    }
    if (isNumber(angle)) {
      const box = onStage()
      apply(rotationAbout({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, (angle * Math.PI) / 180))
    }
  }

  updateSelectedAttributes(
    update: AttributeUpdate,
    query: DisplayQuery = 'selected',
    { needRecord = true } = {},
  ): void {
    const { curPlugin } = this.modeManager.curSubEditMode ?? {}
    if (curPlugin?.updateDisplayObjectsAttributes) {
      curPlugin.updateDisplayObjectsAttributes(update, { displaysAsGroup: false, needRecord })
      return
    }
    const { angle, ...rest } = update
    if (isNumber(angle)) this.transformer.turnSelectedTo(angle)
    this.updateDisplayObjectsAttributes(rest, {
      displayObjectsQuery: query,
      displaysAsGroup: true,
      needRecordOperationLog: needRecord,
    })
  }

  updateDisplayConfig(config: CanvasDisplayConfig): void {
    const { enableFill, ...rest } = config
    const changes: CanvasDisplayConfig = enableFill === undefined ? rest : { ...rest, enableShowFill: enableFill }
    Object.assign(this.groupMap, config.groupData)
    Object.assign(this.layerMap, config.originLayerData)
    this.configManager.update(changes)
    if (config.updateCanvasDisplay === false) return
    for (const display of this.getInteractiveElements()) display.parseJSON(config as DisplayAttributes)
  }

  updateMultiDisplayConfig(list: { id: string; config: object }[]): void {
    const configs = new Map(list.map(({ id, config }) => [id, config]))
    for (const display of this.getInteractiveElements()) {
      const config = configs.get(display.id)
      if (config) display.parseJSON(config)
    }
  }

  updateLockAspectRatio(): boolean {
    const lockRatio = !this.transformer.lockAspectRatio
    this.updateSelectedAttributes({ lockRatio })
    return lockRatio
  }

  updateTransformHandleMode(mode: HandleMode): void {
    this.transformer.changeMode(mode)
  }

  translateSelected({ x, y }: Point): void {
    const { curSubEditMode } = this.modeManager
    if (curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR) {
      curSubEditMode.curPlugin?.translateSelected({ x, y })
      return this.tellChange('matrix')
    }
    this.transformer.translateSelected({ deltaX: x, deltaY: y })
    this.commitChange()
  }

  flipSelected(flip: { flipX?: boolean; flipY?: boolean }): void {
    this.transformer.flipSelected(flip)
    this.recordOperationLog(...this.selected)
  }

  align(type: string): void {
    if (!Object.values<string>(ALIGN_TYPE).includes(type)) return
    const { curPlugin } = this.modeManager.curSubEditMode ?? {}
    if (curPlugin?.align) return curPlugin.align(type)
    const target = this.transformer.getGroupBounds(true).innerBounds
    this.alignController.execute(type as never, groupByGroupTag(this.selected), target, this.viewport)
    this.transformer.updateGroupBounds()
    this.tellChange('matrix')
    this.commitChange()
  }

  protected commitChange(): void {
    this.transformer.emit(TRANSFORMER_EVENT.TRANSFORM_COMMIT as never, 'matrix' as never)
  }

  /** Texts keep their place when their style changes their size. */
  applyTextAnchorFixup(query: DisplayQuery): void {
    for (const display of this.getViewportDisplayObjects(query) as Changing[]) display.applyTextAnchorFixup?.()
  }

  // What the screens are told

  protected selectionReport(withCombine = false) {
    return {
      getData: () => ({
        ...this.getSelectedData(),
        enableRedo: this.canRedo,
        enableUndo: this.canUndo,
        ...(withCombine && { enableCombine: this.selectedPathsClosed }),
      }),
    }
  }

  emitTransformerCommit(): void {
    this.emit(CANVAS_EVENT.SELECTED_TRANSFORM_COMMIT, this.selectionReport())
  }

  get canUndo(): boolean {
    return this.stack.canUndo
  }
  get canRedo(): boolean {
    return this.stack.canRedo
  }
}
