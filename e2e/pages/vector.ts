/*
 * Gives a test the vector editor of the canvas found on the window: loading the module registers
 * the editing and turns it on, and the exported functions then act on that canvas. Most are single
 * calls into modes, selection or history. The readers turn modes and outlines into rounded text
 * that can be compared, and walkAmongContours uses both kinds to make seeded random steps in and
 * out of a compound path.
 */
import { getPathInfos } from '@/canvas/core/actions/combine'
import { onEsc } from '@/canvas/core/actions/escape'
import { removeSelected as removeSelectedOf } from '@/canvas/core/actions/remove'
import { align as alignSelected } from '@/canvas/core/actions/transform'
import type { DCanvas } from '@/canvas/core/d-canvas'
import type { DisplayQuery } from '@/canvas/core/page'
import { byZOrder } from '@/canvas/core/z-order'
import type { VectorEditor } from '@/canvas/tools/vector/vector-editor'
import { toPath } from '@/canvas/tools/vector/nodes'
import { registerVectorEditing } from '@/canvas/tools/vector'
import type { Display } from '@/canvas/scene/display/display'
import { PathData } from '@/geometry'
import { add, changes, takeWalk, type Random } from './canvas'

export { add, clearMarks, layAxis, onScreen, records, reset, selectedIds, undo } from './canvas'

/**
 * Read once while the module loads, so the canvas must be on the window by then; imports are
 * evaluated before this line.
 */
const { canvas } = window as unknown as { canvas: DCanvas }
registerVectorEditing(canvas)
canvas.options.vectorEditorConfig = { enable: true }

/**
 * Looked up anew at each call, since the editor belongs to the current sub mode and is undefined
 * outside one.
 */
const editor = () => canvas.modes.curSubEditMode?.editor as VectorEditor | undefined

export const redo = (): void => canvas.history.redo()
export const openContours = (id: string): void =>
  void canvas.modes.updateSubEditMode('COMPOUND_PATH_EDIT', { target: id })
export const pickPen = (): void => canvas.modes.updateEditMode('PEN')
export const finish = (): void => canvas.modes.finishCurMode()
export const selectAll = (): void => canvas.selection.selectAll()
export const removeSelected = (): void => removeSelectedOf(canvas)
export const escape = (): void => onEsc(canvas)
export const align = (type: string): void => alignSelected(canvas, type)
export const useScissors = (available: boolean): void =>
  canvas.modes.curSubEditMode?.editor?.toggleVectorEditorTool?.({ name: 'Cutting', args: { available } })

/** What the canvas is used for, and how many nodes are selected. */
export const task = (): string => {
  // An editor with nothing selected adds a 0, while no editor adds nothing, so the two cases read
  // differently.
  const { curMode, curSubEditModeName = '' } = canvas.modes
  return `${curMode} ${curSubEditModeName} ${editor()?.state.selected.length ?? ''}`.trim()
}

/**
 * Whole numbers keep tiny differences in floating point out of the comparison: 10.4 becomes 10,
 * and -1.2e-7 becomes 0.
 */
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
  getPathInfos(canvas, { query }).map(([path, [a, c, tx, b, d, ty]]) => {
    // The matrix arrives row by row, as a, c, tx and then b, d, ty, so its parts are passed on by
    // name.
    return round(new PathData().addString(path).transform({ a, b, c, d, tx, ty }))
  })

/** Walks in and out of a path, and changes its contours meanwhile. */
export function walkAmongContours(steps: number, seed: number): string | undefined {
  // A box of 90 by 60 with two squares of 20 inside; the even-odd rule makes them holes whichever
  // way they are drawn.
  const dPath = 'M0 0H90V60H0ZM10 10H30V30H10ZM50 10H70V30H50Z'
  const [id] = add({ type: 'PATH', x: 100, y: 100, dPath, isFill: true, fillRule: 'evenodd' })
  // An empty list means that no path is open, which is how a step knows it has to open one first.
  const readContours = () => (canvas.modes.curSubEditMode?.selectScope ?? []) as Display[]
  const readState = () => {
    // Contours are listed by stacking order as well as by outline, so a change of order alone also
    // changes the state.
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
    canvas.selection.set(contours.filter(() => random.happens(0.4)))
    const actions: Record<string, () => void> = { ...changes(random), leave: escape }
    const { displays: selected } = canvas.selection
    // A step with all contours selected leaves the path instead of changing it; with three
    // contours that happens by chance in 0.4 cubed, about 6 % of the draws. Above 12 contours it
    // removes the selected ones, which keeps the path from growing without end. The name must be a
    // key of actions, so changes() has to offer "remove".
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
