import { pass, Refused, type Check } from '../../checks/checks'
import type { Machine } from '../../machine/machine'

/**
 * Has the machine take over a setting; the user is told when it does not. Answers whether it did: only then may the new
 * value be shown.
 */
export async function change<M extends Machine>(
  machine: M,
  name: string,
  send: () => unknown,
  checks: readonly Check[] = machine.model.checks.change,
): Promise<boolean> {
  const { host } = machine
  try {
    await pass(machine, checks)
    await send()
    return true
  } catch (error) {
    if (error instanceof Refused) return false
    host.log.error(name, error)
    // A connection that is lost meanwhile is told anyway.
    if (machine.driver) host.tell('device.process.request_status_fail', 'error')
    return false
  }
}

/** Changes settings that the machine keeps under names of its own, which are also those in its info. */
export const writeConfig = (
  machine: Machine,
  values: Readonly<Record<string, unknown>>,
  { key = Object.keys(values)[0], checks }: { key?: string; checks?: readonly Check[] } = {},
): Promise<boolean> =>
  change(
    machine,
    key,
    async () => {
      await machine.driver!.configure!(values, key)
      machine.update(values)
    },
    checks,
  )
