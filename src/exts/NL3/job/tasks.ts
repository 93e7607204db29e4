import { PROCESSING_MODE as MODE } from '@lathmere/common'
import type { ElementGroup, Job, Program, Run } from '@lathmere/framework'
import type { Nl3Element } from '../catalogues'
import { HEADS, type HeadName } from '../heads'

/** Work of one head on one layer, and with one of its tools: one program. */
interface Task {
  readonly layer: number
  readonly head: HeadName
  /** Value that tells tools apart: the laser's strength, the pen, the width of the press. */
  readonly value: string
  readonly elements: ElementGroup[]
}

const isHeadName = (name: string): name is HeadName => Object.hasOwn(HEADS, name)
const headOfGroup = ({ params: { processHead = '' } }: ElementGroup): HeadName =>
  isHeadName(processHead) ? processHead : 'LASER'

export const headOf = ({ elements: [first] }: Pick<Program, 'elements'>): HeadName =>
  first ? headOfGroup(first) : 'LASER'

/** Projects come from elsewhere: what they hold must lead no path astray. */
const inFileNames = (text: string) => text.replace(/[^\p{L}\p{N} _-]/gu, '')

function programOf({ layer, head, value, elements }: Task): Program {
  const { file, tool } = HEADS[head]
  const nameOf = (text: string) => [layer, ...(value ? [value] : []), `${text}_gcode.txt`].join('-')
  const program = { name: nameOf(file), elements }
  return tool ? { ...program, tool, routine: 'NL2GenGCodeSync', preview: nameOf(`preview_${file}`) } : program
}

function tasksOf({ mode, elements }: Job): Task[] {
  const isCombined = mode === MODE.FREE_COMBINATION
  const tasks: Task[] = []
  for (const group of elements) {
    const head = headOfGroup(group)
    const { splitBy } = HEADS[head]
    const layer = isCombined ? group.params.layer_id || 1 : 1
    // In its own modes the laser that is fitted does everything.
    const isSplit = splitBy && (isCombined || head !== 'LASER')
    const values: Nl3Element = group.params
    const value = isSplit ? inFileNames(values[splitBy] ?? '') : ''
    const task = tasks.find((one) => one.layer === layer && one.head === head && one.value === value)
    if (task) task.elements.push(group)
    else tasks.push({ layer, head, value, elements: [group] })
  }
  return tasks.sort((a, b) => a.layer - b.layer || HEADS[a.head].order - HEADS[b.head].order)
}

/** A pen that the user has brought along may need an open lid: nothing else is done meanwhile. */
export function hasOwnPen({ elements: [group] }: Pick<Program, 'elements'>): boolean {
  const { officeBrush }: Nl3Element = group?.params ?? {}
  return !!group && headOfGroup(group) === 'BRUSH' && !officeBrush
}

/**
 * Layer by layer, an active and a passive head that follow each other share a run: the machine holds one of each.
 * Before the next run the user changes them.
 */
export function runsOf(job: Job): Run[] {
  const runs: Task[][] = []
  for (const task of tasksOf(job)) {
    const last = runs.at(-1)
    const [other] = last ?? []
    const isShared =
      last?.length === 1 &&
      other.layer === task.layer &&
      HEADS[other.head].isActive !== HEADS[task.head].isActive &&
      !hasOwnPen(other) &&
      !hasOwnPen(task)
    if (isShared) last.push(task)
    else runs.push([task])
  }
  return runs.map((tasks) => ({ programs: tasks.map(programOf) }))
}
