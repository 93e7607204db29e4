import { passChecks } from '@lathmere/framework'
import { HOMING_CHECKS } from './checks'
import type { Parts } from './info'
import type { Nl3Session } from './session'

/** Steps of the user's before the head can drive home, by the machine's word for what keeps it from that. */
const STEPS: Readonly<Record<string, string | undefined>> = {
  'GAP OPEN': 'device.nl2.close_gap',
  'MACHINE_LOCK OPEN': 'device.nl2.install_usb_key',
  'DRAWER OPEN': 'device.nl2.install_border_heighten',
  'HEIGHTENDOOR OPEN': 'device.nl2.close_heighten_door',
}
export const stepBeforeHoming = (obstacle: unknown): string | undefined => STEPS[String(obstacle)]

/** Why the head has to be brought home, as far as the machine's parts tell it. */
export function reasonOf({ isCovered, hasKey, hasBaseBoard, hasRiser }: Parts): string {
  if (!isCovered) return STEPS['GAP OPEN']!
  if (!hasKey) return STEPS['MACHINE_LOCK OPEN']!
  return (!hasBaseBoard && STEPS[hasRiser ? 'HEIGHTENDOOR OPEN' : 'DRAWER OPEN']) || ''
}

/** Asks whether the machine was kept from finding its reference position. */
export async function hasLostHome({ machine, calls }: Nl3Session): Promise<boolean> {
  const isLost = await calls.hasLostHome()
  if (isLost !== !!machine.info.lostHome)
    machine.update({ lostHome: isLost ? { reason: reasonOf(machine.info) } : undefined })
  return isLost
}

/** Has the machine find its reference position again. */
export async function findHome({ machine, calls }: Nl3Session): Promise<void> {
  const { lostHome = { reason: '' } } = machine.info
  await passChecks(machine, HOMING_CHECKS)
  machine.update({ lostHome: { ...lostHome, isReturning: true } })
  try {
    await calls.findHome()
  } catch (error) {
    machine.update({ lostHome })
    throw error
  }
}
