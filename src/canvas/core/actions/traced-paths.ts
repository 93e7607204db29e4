import { chainMatrices, createMatrix, matrixOfTransform, type Matrix2D, type Point } from '@/geometry'
import type { Display } from '../../scene/display/display'
import { DISPLAY_TYPE } from '../../scene/display/types'
import { createDisplay } from '../../scene/json/factory'
import { LayerColorConverter } from '../../scene/svg/layer-color'
import { MultiValueMap } from '../../scene/util/multi-value-map'
import { SUB_EDIT_MODE } from '../constants'
import { readDisplay } from '../export/read-display'
import type { CanvasParts } from '../parts'
import { createPath, hasResult } from './combine'
import { stackAsGroup } from './groups'

/** Puts a traced path on top of the page. Answers nothing when it is empty. */
export function addPathToViewport(
  canvas: CanvasParts,
  dPath: string,
  layerColor: string,
  originColor: string,
  isFill: boolean,
): Display | undefined {
  if (!hasResult(dPath)) return undefined
  const { lineColor } = canvas.defaults.displayConfig
  const layerTag = LayerColorConverter.convertToLayerColorHex(originColor)
  const attributes = { dPath, lineColor, layerColor, layerTag, originColor, isFill, enableFill: isFill }
  const display = createPath(attributes)
  if (display) canvas.page.add([display])
  return display
}

/** Draws the selected texts as pictures, to be traced along the middle of their strokes. */
export function textScreenShotToSingleLine(canvas: CanvasParts) {
  const texts = canvas.selection.displays
  if (!texts.length || texts.some(({ type }) => type !== DISPLAY_TYPE.TEXT)) return []
  return texts.map((text) => {
    const record = { ...text.toJSON(canvas.viewport), isFill: true, layerColor: '#000000', layerTag: '#000000' }
    const copy = createDisplay(DISPLAY_TYPE.TEXT, record) as Display
    copy.setFromMatrix(createMatrix())
    const smaller = Math.min(copy.width, copy.height)
    const scale = smaller < 200 ? 200 / smaller : 1
    copy.scale.set(scale)
    const { imageData } = readDisplay(canvas, copy, 1, 10)
    copy.destroy({ children: true })
    return { imageData, id: text.id, scale: { x: scale, y: scale }, padding: 10 }
  })
}

/** Puts the lines that were traced of texts beside them. */
export function addSingleLineTextToVp(
  canvas: CanvasParts,
  items: { path: string; id: string; scale: Point; padding: number }[],
): void {
  const added: Display[] = []
  /** New lines by the group of their texts: each group becomes one again. */
  const byGroup = new MultiValueMap<string, Display>()
  for (const { path, id, scale, padding } of items) {
    const [text] = canvas.elements.find({ ids: [id] })
    if (!text || !path.trim()) continue
    const { layerTag, layerColor, lockRatio, visible, visibleState, lockState, enableTransform, originColor } = text
    const line = createPath({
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
  canvas.page.add(added, { autoSelected: false, ignoreUpdateZOrder: true })
  const tags = [...byGroup.iterateKeyList()].map(({ list }) => stackAsGroup(canvas, [...list]))
  canvas.selection.set(added, tags)
  canvas.history.record(...added)
}

/** Replaces the outline that is being simplified. */
export function updateCurEditorPath(
  canvas: CanvasParts,
  dPath: string,
  { makesStep = false, updateDisplay = 'selected' as 'selected' | string | Display } = {},
): number {
  if (!dPath) return 0
  const { curSubEditMode } = canvas.modes
  if (curSubEditMode?.name === SUB_EDIT_MODE.VECTOR_EDITOR)
    return curSubEditMode.editor?.updateCurEditorPath?.(dPath, { makesStep }) ?? 0
  const target = (
    typeof updateDisplay !== 'string'
      ? updateDisplay
      : updateDisplay === 'selected'
        ? canvas.selection.displays[0]
        : [...canvas.elements.findIn([updateDisplay])][0]
  ) as Display | undefined
  target?.updatePath?.({ dPath })
  if (target && makesStep) canvas.history.record(target)
  return 0
}
