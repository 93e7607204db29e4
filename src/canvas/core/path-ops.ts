import { newId } from '@/common/ids'
import {
  chainMatrices,
  createMatrix,
  FILL_RULE,
  getMatrixRelativeTo,
  invertMatrix,
  matrixOfTransform,
  PathData,
  toMatrixArray,
  translation,
  type FillRule,
  type Matrix2D,
  type Point,
} from '@/geometry'
import type { Display } from '../scene/display/display'
import { DISPLAY_TYPE, isGroupTag, type DisplayAttributes, type DisplayJSON } from '../scene/display/types'
import { createDisplay } from '../scene/json/factory'
import { LayerColorConverter } from '../scene/svg/layer-color'
import { MultiValueMap } from '../scene/util/multi-value-map'
import { pickInheritedAttributes } from '../scene/util/records'
import { SUB_EDIT_MODE } from './constants'
import type { DisplayQuery } from './displays'
import { CanvasOrder } from './order'
import { byZOrder } from './z-order'

export const BOOL_OP = { UNION: 'union', DIFFERENCE: 'difference', INTERSECTION: 'intersection', XOR: 'xor' } as const
export type BoolOp = (typeof BOOL_OP)[keyof typeof BOOL_OP]

/** "exact" combines curves, "clipper" polygons. */
export const BOOL_OP_MODE = { exact: 'exact', clipper: 'clipper' } as const
export type BoolOpMode = keyof typeof BOOL_OP_MODE

/** Outline, matrix row by row, and fill rule. */
export type PathInfo = [path: string, matrix: number[], fillRule: FillRule]

export interface PathOpRequest {
  op: BoolOp
  pathInfos: PathInfo[]
  /** Applied to the result. */
  matrix?: number[]
}

export interface BoolElementInfo {
  pointsList: Point[][][]
  selectedIds: string[]
  isFill: boolean
  bottomIndex: number
  layerTag?: string
  layerColor?: string
  visible: boolean
  pathOpData?: PathOpRequest
  inheritAttr: DisplayAttributes
}

type Shape = Display & {
  isFill?: boolean
  fillRule?: FillRule
  isCompoundPath?: boolean
  config?: { fillColor?: number; lineColor?: number }
  getRealPoints?(container: unknown): Point[][]
  updatePath?(content: { dPath: string }): void
}

const EMPTY_PATHS = ['', 'M0,0']
const hasResult = (path: string) => !EMPTY_PATHS.includes(path.trim())

/** Combines and takes apart outlines. The computing itself is done by workers. */
export class CanvasPathOps extends CanvasOrder {
  getPathInfos({ query = 'selected' as DisplayQuery, inViewport = true } = {}): PathInfo[] {
    return (this.getViewportDisplayObjects(query) as Shape[]).map((display) => {
      const matrix = inViewport ? getMatrixRelativeTo(display, this.viewport) : matrixOfTransform(display)
      return [
        display.toPathString(),
        [...(toMatrixArray(matrix, 9) as number[])],
        display.fillRule ?? FILL_RULE.NONZERO,
      ]
    })
  }

  judgeIsFill(op: BoolOp, displays: readonly Shape[]): boolean {
    if (op !== BOOL_OP.DIFFERENCE) return displays.every(({ isFill }) => isFill)
    return !![...displays].sort(byZOrder)[0]?.isFill
  }

  /** What a worker needs to combine displays; nothing when a picture is among them. */
  getBoolEleInfo(
    op: BoolOp,
    displays: readonly Shape[] = this.selected,
    { mode = BOOL_OP_MODE.clipper as BoolOpMode } = {},
  ): BoolElementInfo | undefined {
    if (!displays.length || displays.some(({ type }) => type === DISPLAY_TYPE.BITMAP)) return undefined
    const sorted = [...displays].sort(byZOrder)
    const [bottom] = sorted
    const isExact = mode === BOOL_OP_MODE.exact
    return {
      pointsList: isExact ? [] : displays.map((display) => display.getRealPoints?.(this.viewport) ?? []),
      selectedIds: displays.map(({ id }) => id),
      isFill: this.judgeIsFill(op, this.selected),
      bottomIndex: displays.indexOf(bottom),
      layerTag: bottom.layerTag,
      layerColor: bottom.layerColor,
      visible: bottom.visible,
      inheritAttr: pickInheritedAttributes(bottom),
      ...(isExact && { pathOpData: { op, pathInfos: this.getPathInfos({ query: sorted }) } }),
    }
  }

  drawBoolResult(
    op: BoolOp,
    dPath: string,
    options: DisplayAttributes & { inheritAttr?: DisplayAttributes } = {},
  ): void {
    if (!hasResult(dPath)) return this.recordOperationLog()
    const { inheritAttr, ...attributes } = options
    const { fillColor, lineColor } = this.configManager.displayConfig
    const isFill = options.isFill ?? this.judgeIsFill(op, this.selected)
    const display = this.createPath({ dPath, fillColor, lineColor, isFill, ...attributes, ...inheritAttr })
    if (!display) return
    this.addToDisplayLayer(display, { ignoreUpdateZOrder: true })
    this.refreshDisplaysAttr([display])
    this.recordOperationLog(display)
  }

  private createPath(attributes: DisplayAttributes): Display | undefined {
    return createDisplay(DISPLAY_TYPE.PATH, attributes as DisplayJSON) as Display | undefined
  }

  getTextWeldInfo(op: BoolOp = BOOL_OP.UNION, text?: Display, { mode = BOOL_OP_MODE.clipper as BoolOpMode } = {}) {
    const source = (text ?? (this.selected.length === 1 ? this.selected[0] : undefined)) as Shape | undefined
    if (source?.type !== DISPLAY_TYPE.TEXT) return undefined
    const glyphs = source.displays as Shape[]
    const pathJSON: DisplayAttributes = {
      ...pickInheritedAttributes(source),
      ...source.config,
      sourceId: source.id,
      id: newId(),
    }
    if (mode !== BOOL_OP_MODE.exact) return { info: this.getBoolEleInfo(op, glyphs), pathJSON }
    const pathInfos = this.getPathInfos({ query: glyphs, inViewport: false })
    const matrix = [...(toMatrixArray(matrixOfTransform(source), 9) as number[])]
    return { pathOpData: { op, pathInfos, matrix }, pathJSON }
  }

  // Compound paths

  /** One path of all outlines: where they lie over each other there are holes. */
  makeCompoundPath(
    query: DisplayQuery = 'selected',
    { autoSelected = true, willRecord = true, json = {} as DisplayAttributes } = {},
  ): Display | undefined {
    const shapes = (this.getViewportDisplayObjects(query) as Shape[])
      .filter(({ type }) => type !== DISPLAY_TYPE.BITMAP)
      .sort(byZOrder)
    const [bottom] = shapes
    const top = shapes[shapes.length - 1]
    const isText = shapes.length === 1 && bottom.type === DISPLAY_TYPE.TEXT
    if (shapes.length < 2 && !isText) return undefined
    const { x, y } = this.viewport.getGroupBounds(shapes, true)
    const frame = translation(x, y)
    const toFrame = invertMatrix(frame)
    const path = new PathData()
    for (const shape of shapes)
      path.addCommands(
        shape.toPathData().transform(chainMatrices(getMatrixRelativeTo(shape, this.viewport), toFrame), {
          fractionPrecision: 3,
        }).commands,
      )
    const compound = this.createPath({
      layerColor: bottom.layerColor,
      layerTag: bottom.layerTag,
      groupTag: top.groupTag,
      zOrder: top.zOrder,
      fillRule: FILL_RULE.EVENODD,
      isFill: shapes.some(({ isFill }) => isFill),
      ...(isText && { sourceId: bottom.id }),
      ...json,
      dPath: path.toString(),
    })
    if (!compound) return undefined
    compound.setFromMatrix(frame)
    this.removeElements(shapes)
    this.addToDisplayLayer(compound, { autoSelected, ignoreUpdateZOrder: true })
    this.refreshDisplaysAttr([compound])
    if (willRecord) this.recordOperationLog(compound)
    return compound
  }

  releaseCompoundPath(
    query: DisplayQuery = 'selected',
    { autoSelected = true, willRecord = true, json = {} as DisplayAttributes } = {},
  ): Display[] {
    const sources = (this.getViewportDisplayObjects(query) as Shape[]).filter(
      ({ type, isCompoundPath }) => type === DISPLAY_TYPE.TEXT || isCompoundPath,
    )
    if (!sources.length) return []
    const parts = sources.flatMap((source) => this.splitOutline(source, json))
    this.removeElements(sources)
    this.addDisplaysToLayer(parts, { autoSelected: false, ignoreUpdateZOrder: true })
    this.refreshDisplayListZOrder()
    if (autoSelected) this.executeSelect(parts)
    if (willRecord) this.recordOperationLog(...parts)
    return parts
  }

  /** One display for each contour. */
  private splitOutline(source: Shape, json: DisplayAttributes): Display[] {
    const { layerColor, layerTag, isFill, id, zOrder, visible, enableTransform, visibleState, lockState } = source
    const attributes: DisplayAttributes = {
      layerColor,
      layerTag,
      isFill,
      sourceId: id,
      zOrder,
      visible,
      enableTransform,
      visibleState,
      lockState,
      ...(source.fillRule && { fillRule: source.fillRule }),
      ...(isGroupTag(source.groupTag) && { groupTag: source.groupTag }),
      ...json,
    }
    const matrix = getMatrixRelativeTo(source, this.viewport)
    return [...source.toPathData().iterateContoursAsPathData()].flatMap((contour) => {
      const part = this.createPath({ ...attributes, dPath: contour.toString() })
      part?.setFromMatrix(matrix)
      return part ?? []
    })
  }

  // Paths that others have made

  addPathToViewport(dPath: string, layerColor: string, originColor: string, isFill: boolean): Display | undefined {
    if (!hasResult(dPath)) return undefined
    const { lineColor } = this.configManager.displayConfig
    const layerTag = LayerColorConverter.convertToLayerColorHex(originColor)
    const attributes = { dPath, lineColor, layerColor, layerTag, originColor, isFill, enableFill: isFill }
    const display = this.createPath(attributes)
    if (display) this.addToDisplayLayer(display)
    return display
  }

  /** Texts as pictures, to be traced along the middle of their strokes. */
  textScreenShotToSingleLine() {
    const texts = this.selected
    if (!texts.length || texts.some(({ type }) => type !== DISPLAY_TYPE.TEXT)) return []
    return texts.map((text) => {
      const record = { ...this.getDisplayJSON(text), isFill: true, layerColor: '#000000', layerTag: '#000000' }
      const copy = createDisplay(DISPLAY_TYPE.TEXT, record) as Display
      copy.setFromMatrix(createMatrix())
      const smaller = Math.min(copy.width, copy.height)
      const scale = smaller < 200 ? 200 / smaller : 1
      copy.scale.set(scale)
      const { imageData } = this.getDisplayRenderData(copy, 1, 10)
      copy.destroy({ children: true })
      return { imageData, id: text.id, scale: { x: scale, y: scale }, padding: 10 }
    })
  }

  addSingleLineTextToVp(items: { path: string; id: string; scale: Point; padding: number }[]): void {
    const added: Display[] = []
    /** What stood in one group stands in one again. */
    const byGroup = new MultiValueMap<string, Display>()
    for (const { path, id, scale, padding } of items) {
      const [text] = this.getInteractiveElements({ ids: [id] }) as Shape[]
      if (!text || !path.trim()) continue
      const { layerTag, layerColor, lockRatio, visible, visibleState, lockState, enableTransform, originColor } = text
      const line = this.createPath({
        layerTag,
        layerColor,
        lockRatio,
        visible,
        visibleState,
        lockState,
        enableTransform,
        originColor,
        dPath: path,
        sourceId: text.isFill ? '' : id,
      })
      if (!line) continue
      const { x, y } = text.getLocalBounds()
      const fromPixels: Matrix2D = createMatrix(
        1 / scale.x,
        0,
        0,
        1 / scale.y,
        x - padding / scale.x,
        y - padding / scale.y,
      )
      line.setFromMatrix(chainMatrices(fromPixels, matrixOfTransform(text)))
      added.push(line)
      byGroup.add(text.groupTag, line)
    }
    if (!added.length) return
    this.addDisplaysToLayer(added, { autoSelected: false, ignoreUpdateZOrder: true })
    const tags = [...byGroup.iterateKeyList()].map(({ list }) => this.createGroupByZOrder([...list]))
    this.executeSelect(added, tags)
    this.recordOperationLog(...added)
  }

  /** Replaces the outline that is being simplified. */
  updateCurEditorPath(
    dPath: string,
    { needRecord = false, updateDisplay = 'selected' as 'selected' | string | Display } = {},
  ): number {
    if (!dPath) return 0
    const { curSubEditMode } = this.modeManager
    if (curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR)
      return curSubEditMode.curPlugin?.updateCurEditorPath?.(dPath, { needRecord }) ?? 0
    const target = (
      typeof updateDisplay !== 'string'
        ? updateDisplay
        : updateDisplay === 'selected'
          ? this.selected[0]
          : [...this.queryInteractiveDisplayObjects([updateDisplay])][0]
    ) as Shape | undefined
    target?.updatePath?.({ dPath })
    if (target && needRecord) this.recordOperationLog(target)
    return 0
  }
}
