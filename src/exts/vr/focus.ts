import { lengthText, PROCESSING_EVENT, sleep, withTimeout } from '@lathmere/common'
import { isFraming, stopFraming, type About, type Job, type OpenForm, type PageForm } from '@lathmere/framework'
import type { Vr, VrInfo } from './info'

interface VrForm extends PageForm {
  /** Height of the head when a job was made (mm), where no thickness was typed: its page shows that of this height. */
  headHeight?: number
}

/** Smallest distance from the focus that counts (mm); less is rounding. */
export const FOCUS_TOLERANCE = 0.1
/** Milliseconds in which a machine tells where its head is. */
const ANSWER_LIMIT = 3000
/** Milliseconds in which a head has arrived, and between two looks at it. */
const ARRIVAL_LIMIT = 60_000
const LOOK_AGAIN = 500

/** Has a machine tell where its head is. One that doesn't leaves what was known. */
export const askHeight = ({ app }: Vr<any, any>, ask: () => Promise<unknown>): Promise<unknown> =>
  withTimeout(ask, ANSWER_LIMIT).catch((error) => app.log.warn('the height is not known', error))

/** The values of a page as its form shows them: without a thickness, that for which the head stands. */
export const withHeadHeight = (values: OpenForm, thickness: number): OpenForm => ({
  ...values,
  thickness: values.thickness ?? thickness,
})

/** The values of a page as a job keeps them: somebody may focus for another piece before it is sent. */
export function withHeightAtStart({ form }: Pick<Job, 'form'>, { z, status }: VrInfo): VrForm {
  const isLeftToHead = typeof form.thickness !== 'number' && !!z && status !== PROCESSING_EVENT.DISCONNECT
  return isLeftToHead ? { ...form, headHeight: z } : form
}

/**
 * The user has focused for the piece of the open page. Where the head was on its way for a while, the page may have
 * another one by then: that for which it was sent counts.
 */
export function noteFocus(
  machine: Vr<any, any>,
  { thickness, material }: Pick<PageForm, 'thickness' | 'material'> = machine.app.editor.page.form,
): void {
  const { mode } = machine.app.editor.page
  machine.update({ focused: { z: machine.info.z, mode, thickness, material } })
}

/**
 * Whether the head still stands where the user has focused it for this piece. He may have had a reason, as for one that
 * lies deeper than the bare bed, and isn't asked again.
 */
export function isAsFocused({ info: { z, focused } }: Vr, { mode, form }: Job): boolean {
  if (z === undefined || focused?.z === undefined || Math.abs(z - focused.z) > FOCUS_TOLERANCE) return false
  return focused.mode === mode && focused.thickness === form.thickness && focused.material === form.material
}

/** Thickness of the job's material as it is usually sold (mm). */
const materialThickness = ({ app }: Vr<any, any>, { form }: Job): number | null | undefined =>
  app.form.materials.find(({ id }) => id === form.material)?.thickness

/** Thickness of what is worked (mm). 0 is that of the bare bed: where a material was chosen, its own counts. */
export const workedThickness = (machine: Vr<any, any>, job: Job): number | null | undefined =>
  job.form.thickness === 0 ? materialThickness(machine, job) || 0 : job.form.thickness

/** Whether the head has left the place for whose thickness the job was made, as its page told no other. */
export function isHeadMoved({ info: { z } }: Vr, { form }: Job): boolean {
  const { thickness, headHeight }: VrForm = form
  return typeof thickness !== 'number' && !!headHeight && !!z && Math.abs(z - headHeight) > FOCUS_TOLERANCE
}

/** Thickness for which a head that is out of focus is moved (mm). */
export function wantedThickness(machine: Vr<any, any>, job: Job, thicknessAt: (z: number) => number): number {
  const { headHeight = 0 }: VrForm = job.form
  return workedThickness(machine, job) ?? (thicknessAt(headHeight) || materialThickness(machine, job) || 0)
}

interface Focusing {
  /** For which the head is to be in focus (mm). */
  thickness: number
  /** Moves the head, and answers whether it went there. */
  focus(): Promise<boolean>
  /** Whether the machine tells that the head is there. */
  isThere(): Promise<boolean>
}

/**
 * The user chooses whether a head that is out of focus is moved before a job, which then waits for it. Answers whether
 * the job may go on.
 */
export async function offerFocus(
  machine: Vr<any, any>,
  { signal }: About,
  { thickness, focus, isThere }: Focusing,
): Promise<boolean> {
  const { app } = machine
  const question = {
    content: 'device.process.out_of_focus',
    values: { thickness: lengthText(thickness) },
    yes: 'device.process.focus_first',
    no: 'device.process.edge_collision_prompt_confirm',
    isCloseable: true,
  }
  const answer = await app.ask(question, signal)
  if (answer !== 'yes') return answer === 'no'
  if (isFraming(machine)) await stopFraming(machine)
  if (!(await focus())) return false
  const started = Date.now()
  while (!(await isThere())) {
    signal?.throwIfAborted()
    if (Date.now() - started > ARRIVAL_LIMIT) {
      app.showToast('device.process.request_status_fail', 'error')
      return false
    }
    await sleep(LOOK_AGAIN)
  }
  return true
}
