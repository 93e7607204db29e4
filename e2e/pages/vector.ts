import type { DCanvas } from '@/canvas/core/d-canvas'
import type { VectorEditor } from '@/canvas/tools/vector/vector-editor'
import { toPath } from '@/canvas/tools/vector/nodes'
import { registerVectorEditing } from '@/canvas/tools/vector'
import { PathData } from '@/geometry'
import './canvas'

export { add, onScreen, records, reset, selectedIds, undo } from './canvas'

const { canvas } = window as unknown as { canvas: DCanvas }
registerVectorEditing(canvas)
canvas.canvasOptions.vectorEditorConfig = { enable: true }

const editor = () => canvas.modeManager.curSubEditMode?.curPlugin as VectorEditor | undefined

export const redo = (): void => canvas.redo()
export const openContours = (id: string): void => void canvas.updateSubEditMode('COMPOUND_PATH_EDIT', { target: id })
export const pickPen = (): void => canvas.updateEditMode('PEN')
export const finish = (): void => canvas.finishCurMode()
export const selectAll = (): void => canvas.selectAll()
export const removeSelected = (): void => canvas.removeSelected()
export const escape = (): void => canvas.onEsc()
export const align = (type: string): void => canvas.align(type)
export const useScissors = (available: boolean): void =>
  canvas.toggleVectorEditorTool({ name: 'Cutting', args: { available } })

/** What the canvas is used for, and how many nodes are selected. */
export const task = (): string => {
  const { curMode, curSubEditModeName = '' } = canvas.modeManager
  return `${curMode} ${curSubEditModeName} ${editor()?.state.selected.length ?? ''}`.trim()
}

const round = (path: PathData) =>
  path
    .toString({ ptSeparator: ' ' })
    .replace(/-?\d+(\.\d+)?(e-?\d+)?/g, (number) => `${Math.round(Number(number)) + 0}`)

/** The outline that is being edited, or else the first one on the page. */
export const edited = (): string => {
  const { contours } = editor()?.state ?? {}
  return contours ? round(toPath(contours)) : outlines()[0]
}

/** The outlines on the page, in millimetres: what a job is made of. */
export const outlines = (): string[] =>
  canvas.getPathInfos({ query: 'all' }).map(([path, [a, c, tx, b, d, ty]]) => {
    return round(new PathData().addString(path).transform({ a, b, c, d, tx, ty }))
  })
