import type { DCanvas } from '@/canvas/core/d-canvas'
import type { DisplayQuery } from '@/canvas/core/displays'
import { byZOrder } from '@/canvas/core/z-order'
import type { VectorEditor } from '@/canvas/tools/vector/vector-editor'
import { toPath } from '@/canvas/tools/vector/nodes'
import { registerVectorEditing } from '@/canvas/tools/vector'
import type { Display } from '@/canvas/scene/display/display'
import { PathData } from '@/geometry'
import { add, changes, takeWalk, type Random } from './canvas'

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
export const outlines = (query: DisplayQuery = 'all'): string[] =>
  canvas.getPathInfos({ query }).map(([path, [a, c, tx, b, d, ty]]) => {
    return round(new PathData().addString(path).transform({ a, b, c, d, tx, ty }))
  })

/** Goes in and out of a path, and changes its contours meanwhile. */
export function walkAmongContours(steps: number, seed: number): string | undefined {
  const dPath = 'M0 0H90V60H0ZM10 10H30V30H10ZM50 10H70V30H50Z'
  const [id] = add({ type: 'PATH', x: 100, y: 100, dPath, isFill: true, fillRule: 'evenodd' })
  const readContours = () => (canvas.modeManager.curSubEditMode?.selectScope ?? []) as Display[]
  const readState = () => {
    const contours = readContours()
    const order = [...contours].sort(byZOrder).map((contour) => contour.id)
    return [task(), ...outlines(), ...order, ...outlines(contours)].join('\n')
  }
  const act = (random: Random) => {
    const contours = readContours()
    if (!contours.length) {
      openContours(id)
      return 'open'
    }
    canvas.executeSelect(contours.filter(() => random.happens(0.4)))
    const actions: Record<string, () => void> = { ...changes(random), leave: escape }
    const { selected } = canvas
    const name =
      selected.length === contours.length
        ? 'leave'
        : contours.length > 12
          ? 'remove'
          : random.pick(Object.keys(actions))
    actions[name]()
    return name
  }
  return takeWalk(steps, seed, act, readState)
}
