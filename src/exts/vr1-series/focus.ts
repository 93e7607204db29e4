import { PROCESSING_MODE, toFixedNumber } from '@lathmere/common'
import { changeSetting, connected, passChecks, Refused, type Check } from '@lathmere/framework'
import { jobless } from '../vr/checks'
import {
  askHeight,
  isAsFocused,
  isHeadMoved,
  offerFocus,
  FOCUS_TOLERANCE,
  wantedThickness,
  workedThickness,
} from '../vr/focus'
import type { Vr1 } from './info'

/** Height of the head over material without thickness, and the thickest that fits below it, in millimetres. */
export const focusRange = (mode: string) =>
  mode === PROCESSING_MODE.LASER_EXTENDER ? { lowest: 82.6, thickest: 53 } : { lowest: 23.5, thickest: 113 }

/** Modes in which the head's height is set by the material's thickness. */
const FOCUSED: readonly string[] = [PROCESSING_MODE.LASER_PLANE, PROCESSING_MODE.LASER_EXTENDER]

const within = (thickness: number, thickest: number) => Math.min(Math.max(thickness, 0), thickest)

/** The material on which a head at this height is in focus. */
export function thicknessAt(z: number, mode: string): number {
  const { lowest, thickest } = focusRange(mode)
  return toFixedNumber(within(z - lowest, thickest), 3)
}

/**
 * Brings the head into focus on material of this thickness. Who has no reference position yet is asked first. Answers
 * whether it is there.
 */
export async function focusOn(
  machine: Vr1,
  thickness: number,
  mode: string,
  checks: readonly Check[] = machine.model.checks.change,
): Promise<boolean> {
  const { lowest, thickest } = focusRange(mode)
  let isWanted = true
  const move = {}
  const isReplaced = () => machine.info.move !== move
  machine.update({ move })
  async function moveHead() {
    const { app, info, driver, link } = machine
    const question = {
      title: 'device.auto_focus.auto_focus_remain_modal_head',
      content: 'mobile.auto_focus.auto_focus_remain_tip',
      yes: 'device.common.confirm',
      no: 'device.common.cancel',
    }
    isWanted = info.isHomed || (await app.ask(question, link?.closed)) === 'yes'
    if (!isWanted) return
    // Meanwhile somebody else may have sent a job.
    await passChecks(machine, checks)
    await driver!.moveTo(lowest + within(thickness, thickest)).catch((error) => {
      // The head was sent elsewhere before it got there.
      throw isReplaced() ? new Refused('focus') : error
    })
  }
  const isDone = await changeSetting(machine, 'focus', moveHead, checks)
  if (!isReplaced()) machine.update({ move: undefined })
  return isDone && isWanted
}

/** A head whose place isn't known counts as out of focus, too; without a thickness only one that is too low. */
function isOutOfFocus({ info: { isHomed, z } }: Vr1, mode: string, thickness?: number | null): boolean {
  if (!isHomed || z === undefined) return !isHomed
  const { lowest, thickest } = focusRange(mode)
  const above = z - (lowest + within(thickness ?? 0, thickest))
  return above < -FOCUS_TOLERANCE || (typeof thickness === 'number' && above > FOCUS_TOLERANCE)
}

/** The head may still be on its way, or at home since the power was off: the user decides what becomes of the job. */
export const inFocus: Check<Vr1> = {
  name: 'focus',
  async refuses(machine, about) {
    const { job } = about
    if (!job || !FOCUSED.includes(job.mode)) return false
    const readHeight = () => askHeight(machine, () => machine.driver!.readHeight())
    await readHeight()
    const isOff = isHeadMoved(machine, job) || isOutOfFocus(machine, job.mode, workedThickness(machine, job))
    if (!isOff || isAsFocused(machine, job)) return false
    const wanted = wantedThickness(machine, job, (z) => thicknessAt(z, job.mode))
    return !(await offerFocus(machine, about, {
      thickness: wanted,
      focus: () => focusOn(machine, wanted, job.mode, [connected, jobless]),
      async isThere() {
        await readHeight()
        const { isHoming, isHomed } = machine.info
        // Older firmware doesn't tell it.
        return !isHoming && (!isHomed || !isOutOfFocus(machine, job.mode, wanted))
      },
    }))
  },
}
