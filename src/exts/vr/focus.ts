import { lengthText, sleep, withTimeout } from '@lathmere/common'
import { isFraming, stopFraming, type About, type Job } from '@lathmere/framework'
import type { Vr } from './info'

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

/**
 * Thickness of what is worked (mm). A head in focus on the bare bed tells 0, though a material was chosen since: then
 * that counts.
 */
export function workedThickness({ app }: Vr<any, any>, { form }: Job): number | null | undefined {
  const chosen = app.form.materials.find(({ id }) => id === form.material)
  return form.thickness || chosen?.thickness || form.thickness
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
