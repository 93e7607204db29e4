import { mountDialog } from '@/kit'
import { passChecks, Refused, type Check } from '../checks/checks'
import type { Page } from '../job/job'
import type { Machine } from '../machine/machine'
import MarkingDialog from './MarkingDialog.vue'
import type { MarkedShape } from './shapes'

/** Rules for marking on the material: the user brings the head to a place, and presses the machine's button. */
export interface MarkingRules<M extends Machine = Machine> {
  /** Modes in which marks are of use. */
  readonly modes: readonly string[]
  /** The checks before the machine listens to its button. */
  readonly checks: readonly Check<M>[]
}

export const marksOf = ({ customData }: Page): readonly MarkedShape[] => customData?.markedShapes ?? []

const keepMarks = ({ app: { editor } }: Machine, markedShapes: readonly MarkedShape[]) =>
  editor.keepWithPage({ markedShapes })

export function forgetMarks(machine: Machine): void {
  if (marksOf(machine.app.editor.page).length) keepMarks(machine, [])
}

/** Opens the dialog with the marks of the open page, or without any: new ones then take their place. */
export async function openMarking(machine: Machine, kept: readonly MarkedShape[] = []): Promise<void> {
  try {
    await passChecks(machine, machine.model.marking!.checks)
  } catch (error) {
    if (error instanceof Refused) return
    throw error
  }
  const onDone = (shapes: readonly MarkedShape[]) => keepMarks(machine, shapes)
  mountDialog(MarkingDialog, { machine, kept, onDone })
}
