import { PROCESSING_MODE, toFixedNumber } from '@lathmere/common'
import { changeSetting, Refused } from '@lathmere/framework'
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
  const { mode } = machine.host.editor.pageValues
  if (machine.driver && isHomed && z !== undefined && FOCUSED.includes(mode))
    showThickness(machine, aim?.thickness ?? thicknessAt(z, mode))
}

/**
 * Brings the head into focus on material of this thickness. Who has no reference position yet is asked first. Answers
 * whether it is there.
 */
export async function focusOn(machine: Vr1, thickness: number, mode: string): Promise<boolean> {
  const { lowest, thickest } = focusRange(mode)
  let isWanted = true
  const aim = { thickness }
  const isReplaced = () => machine.info.aim !== aim
  machine.update({ aim })
  followHead(machine)
  const isDone = await changeSetting(machine, 'focus', async () => {
    const { host, info, driver } = machine
    isWanted =
      info.isHomed ||
      (await host.ask({
        title: 'device.auto_focus.auto_focus_remain_modal_head',
        content: 'mobile.auto_focus.auto_focus_remain_tip',
        yes: 'device.common.confirm',
        no: 'device.common.cancel',
      })) === 'yes'
    if (!isWanted) return
    await driver!.moveTo(lowest + within(thickness, thickest)).catch((error) => {
      // The head was sent elsewhere before it got there.
      throw isReplaced() ? new Refused('focus') : error
    })
  })
  if (!isReplaced()) machine.update({ aim: undefined })
  followHead(machine)
  return isDone && isWanted
}
