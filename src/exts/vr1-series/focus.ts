import { getCurrentUnitConfig, PROCESSING_MODE, toFixedNumber, transformNumber } from '@lathmere/common'
import { changeSetting, connected, isFraming, Refused, stopFraming, type Check } from '@lathmere/framework'
import { showThickness } from '../vr/thickness'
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

/** While the head is on its way, the page already shows for what. */
export function followHead(machine: Vr1): void {
  const { aim, isHomed, z } = machine.info
  const { mode } = machine.host.editor.page
  if (machine.driver && isHomed && z !== undefined && FOCUSED.includes(mode))
    showThickness(machine, aim?.thickness ?? thicknessAt(z, mode))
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
  const aim = { thickness }
  const isReplaced = () => machine.info.aim !== aim
  machine.update({ aim })
  followHead(machine)
  async function moveHead() {
    const { host, info, driver, link } = machine
    const question = {
      title: 'device.auto_focus.auto_focus_remain_modal_head',
      content: 'mobile.auto_focus.auto_focus_remain_tip',
      yes: 'device.common.confirm',
      no: 'device.common.cancel',
    }
    isWanted = info.isHomed || (await host.ask(question, link?.closed)) === 'yes'
    if (!isWanted) return
    await driver!.moveTo(lowest + within(thickness, thickest)).catch((error) => {
      // The head was sent elsewhere before it got there.
      throw isReplaced() ? new Refused('focus') : error
    })
  }
  const isDone = await changeSetting(machine, 'focus', moveHead, checks)
  if (!isReplaced()) machine.update({ aim: undefined })
  followHead(machine)
  return isDone && isWanted
}

/** Smallest distance by which a head counts as too low (mm); less is rounding. */
const TOLERANCE = 0.1

/**
 * A head that comes from the bed is too low for the extender, though the page shows no thickness below zero. Older
 * firmware may not tell where it is: so the user decides.
 */
export const inFocus: Check<Vr1> = {
  name: 'focus',
  async refuses(machine, { job, signal }) {
    const { isHomed, z } = machine.info
    if (!job || !FOCUSED.includes(job.mode)) return false
    if (isHomed && !(z! < focusRange(job.mode).lowest - TOLERANCE)) return false
    const unit = getCurrentUnitConfig()
    const thickness = Number(job.form.thickness) || 0
    const question = {
      content: 'device.process.out_of_focus',
      values: { thickness: `${transformNumber(thickness, unit)} ${unit.current}` },
      yes: 'device.process.focus_first',
      no: 'device.process.edge_collision_prompt_confirm',
    }
    const answer = await machine.host.ask(question, signal)
    if (answer !== 'yes') return answer !== 'no'
    if (isFraming(machine)) await stopFraming(machine)
    return !(await focusOn(machine, thickness, job.mode, [connected]))
  },
}
