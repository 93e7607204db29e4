import type { Check } from '@lathmere/framework'
import type { Hw2 } from '../info'

/** A batch fill that runs on a page, or whose close-ups lie there. */
export interface Fill {
  readonly pageId: string
  end(): void
}

const fills = new WeakMap<Hw2, Fill>()

export const isCurrent = (machine: Hw2, fill: Fill) => fills.get(machine) === fill
export function setFill(machine: Hw2, fill: Fill): void {
  fills.set(machine, fill)
}
/** Forgets a fill that has ended, or whose close-ups have given their place to something else. */
export function forgetFill(machine: Hw2): void {
  fills.delete(machine)
}

/** The check before a new photo. */
export const fillLeft: Check<Hw2> = {
  name: 'batchFill',
  async refuses(machine, { signal }) {
    const { app } = machine
    const fill = fills.get(machine)
    if (!fill || fill.pageId !== app.editor.pageId) return false
    const question = { title: 'device.modal.tip', content: 'device.common.batch_fill.break_tip' }
    const answers = { yes: 'device.common.batch_fill.continue', no: 'device.common.cancel' }
    if ((await app.ask({ ...question, ...answers }, signal)) !== 'yes') return true
    fill.end()
    forgetFill(machine)
    return false
  },
}
