import { newId } from '@/common/ids'
import { FILL_RULE, getMatrixRelativeTo, matrixOfTransform, toMatrixArray, type FillRule, type Point } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { pickInheritedAttributes } from '../../scene/util/records'
import type { DisplayQuery } from '../page'
import type { CanvasParts } from '../parts'
import { byZOrder } from '../z-order'

export const BOOL_OP = { UNION: 'union', DIFFERENCE: 'difference', INTERSECTION: 'intersection', XOR: 'xor' } as const

export type BoolOp = (typeof BOOL_OP)[keyof typeof BOOL_OP]

/** "exact" combines curves, "clipper" polygons. */
export const BOOL_OP_MODE = { exact: 'exact', clipper: 'clipper' } as const

export type BoolOpMode = keyof typeof BOOL_OP_MODE

/** Outline, matrix row by row, and fill rule. */
type PathInfo = [path: string, matrix: number[], fillRule: FillRule]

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

const EMPTY_PATHS = ['', 'M0,0']

export const hasResult = (path: string) => !EMPTY_PATHS.includes(path.trim())

export function getPathInfos(
  canvas: CanvasParts,
  { query = 'selected' as DisplayQuery, inViewport = true } = {},
): PathInfo[] {
  return canvas.page.resolve(query).map((display) => {
    const matrix = inViewport ? getMatrixRelativeTo(display, canvas.viewport) : matrixOfTransform(display)
    return [display.toPathString(), [...(toMatrixArray(matrix, 9) as number[])], display.fillRule ?? FILL_RULE.NONZERO]
  })
}

function judgeIsFill(canvas: CanvasParts, op: BoolOp, displays: readonly Display[]): boolean {
  if (op !== BOOL_OP.DIFFERENCE) return displays.every(({ isFill }) => isFill)
  return !![...displays].sort(byZOrder)[0]?.isFill
}

/** Request to a worker that combines displays; nothing when a picture is among them. */
export function getBoolEleInfo(
  canvas: CanvasParts,
  op: BoolOp,
  displays: readonly Display[] = canvas.selection.displays,
  { mode = BOOL_OP_MODE.clipper as BoolOpMode } = {},
): BoolElementInfo | undefined {
  if (!displays.length || displays.some(({ type }) => type === DISPLAY_TYPE.BITMAP)) return undefined
  const sorted = [...displays].sort(byZOrder)
  const [bottom] = sorted
  const isExact = mode === BOOL_OP_MODE.exact
  return {
    pointsList: isExact ? [] : displays.map((display) => display.getRealPoints?.(canvas.viewport) ?? []),
    selectedIds: displays.map(({ id }) => id),
    isFill: judgeIsFill(canvas, op, canvas.selection.displays),
    bottomIndex: displays.indexOf(bottom),
    layerTag: bottom.layerTag,
    layerColor: bottom.layerColor,
    visible: bottom.visible,
    inheritAttr: pickInheritedAttributes(bottom),
    ...(isExact && { pathOpData: { op, pathInfos: getPathInfos(canvas, { query: sorted }) } }),
  }
}

/** Puts the worker's result onto the page. */
export function drawBoolResult(
  canvas: CanvasParts,
  op: BoolOp,
  dPath: string,
  options: DisplayAttributes & { inheritAttr?: DisplayAttributes } = {},
): void {
  if (!hasResult(dPath)) return canvas.history.record()
  const { inheritAttr, ...attributes } = options
  const { fillColor, lineColor } = canvas.defaults.displayConfig
  const isFill = options.isFill ?? judgeIsFill(canvas, op, canvas.selection.displays)
  const display = createPath({ dPath, fillColor, lineColor, isFill, ...attributes, ...inheritAttr })
  if (!display) return
  canvas.page.add([display], { ignoreUpdateZOrder: true })
  canvas.page.refresh([display])
  canvas.history.record(display)
}

export function createPath(attributes: DisplayAttributes): Display | undefined {
  return createDisplay(DISPLAY_TYPE.PATH, attributes as DisplayJSON) as Display | undefined
}

/** Request to a worker that makes one path of a text, with the attributes that the path takes over. */
export function getTextWeldInfo(
  canvas: CanvasParts,
  op: BoolOp = BOOL_OP.UNION,
  text?: Display,
  { mode = BOOL_OP_MODE.clipper as BoolOpMode } = {},
) {
  const source = (text ?? (canvas.selection.displays.length === 1 ? canvas.selection.displays[0] : undefined)) as
    Display | undefined
  if (source?.type !== DISPLAY_TYPE.TEXT) return undefined
  const glyphs = source.displays
  const pathJSON: DisplayAttributes = {
    ...pickInheritedAttributes(source),
    ...source.config,
    sourceId: source.id,
    id: newId(),
  }
  if (mode !== BOOL_OP_MODE.exact) return { info: getBoolEleInfo(canvas, op, glyphs), pathOpData: undefined, pathJSON }
  const pathInfos = getPathInfos(canvas, { query: glyphs, inViewport: false })
  const matrix = [...(toMatrixArray(matrixOfTransform(source), 9) as number[])]
  return { info: undefined, pathOpData: { op, pathInfos, matrix }, pathJSON }
}
