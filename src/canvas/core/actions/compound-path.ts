import { chainMatrices, FILL_RULE, getMatrixRelativeTo, invertMatrix, PathData, translation } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE, isGroupTag, type DisplayAttributes } from '../../scene/display/types'
import type { DisplayQuery } from '../page'
import type { CanvasParts } from '../parts'
import { byZOrder } from '../z-order'
import { createPath } from './combine'

/** Makes one path of all outlines: where they lie over each other there are holes. */
export function makeCompoundPath(
  canvas: CanvasParts,
  query: DisplayQuery = 'selected',
  { autoSelected = true, makesStep = true, json = {} as DisplayAttributes } = {},
): Display | undefined {
  const shapes = canvas.page
    .resolve(query)
    .filter(({ type }) => type !== DISPLAY_TYPE.BITMAP)
    .sort(byZOrder)
  const [bottom] = shapes
  const top = shapes[shapes.length - 1]
  const isText = shapes.length === 1 && bottom.type === DISPLAY_TYPE.TEXT
  if (shapes.length < 2 && !isText) return undefined
  const { x, y } = canvas.viewport.boundsInWorld(shapes)
  const frame = translation(x, y)
  const toFrame = invertMatrix(frame)
  const path = new PathData()
  for (const shape of shapes)
    path.addCommands(
      shape.toPathData().transform(chainMatrices(getMatrixRelativeTo(shape, canvas.viewport), toFrame), {
        fractionPrecision: 3,
      }).commands,
    )
  const compound = createPath({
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
  canvas.page.remove(shapes)
  canvas.page.add([compound], { autoSelected, ignoreUpdateZOrder: true })
  canvas.page.refresh([compound])
  if (makesStep) canvas.history.record(compound)
  return compound
}

/** Makes an element of each contour of a compound path or of a text. */
export function releaseCompoundPath(
  canvas: CanvasParts,
  query: DisplayQuery = 'selected',
  { autoSelected = true, makesStep = true, json = {} as DisplayAttributes } = {},
): Display[] {
  const sources = canvas.page
    .resolve(query)
    .filter(({ type, isCompoundPath }) => type === DISPLAY_TYPE.TEXT || isCompoundPath)
  if (!sources.length) return []
  const parts = sources.flatMap((source) => splitOutline(canvas, source, json))
  canvas.page.remove(sources)
  canvas.page.add(parts, { autoSelected: false, ignoreUpdateZOrder: true })
  canvas.page.renumber()
  if (autoSelected) canvas.selection.set(parts)
  if (makesStep) canvas.history.record(...parts)
  return parts
}

/** Makes one display of each contour. */
function splitOutline(canvas: CanvasParts, source: Display, json: DisplayAttributes): Display[] {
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
  const matrix = getMatrixRelativeTo(source, canvas.viewport)
  return [...source.toPathData().iterateContoursAsPathData()].flatMap((contour) => {
    const part = createPath({ ...attributes, dPath: contour.toString() })
    part?.setFromMatrix(matrix)
    return part ?? []
  })
}
