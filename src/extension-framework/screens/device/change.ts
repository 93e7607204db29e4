import { passChecks, Refused, type Check } from '../../checks/checks'
import type { Machine } from '../../machine/machine'

/**
 * Has the machine take over a setting; the user is told when it does not, in the words of `failure`. Answers whether it
 * did: only then may the new value be shown.
 */
export async function changeSetting<M extends Machine>(
  machine: M,
  name: string,
  send: () => unknown,
  checks: readonly Check[] = machine.model.checks.change,
  failure = 'device.process.request_status_fail',
): Promise<boolean> {
  const { app } = machine
  try {
    await passChecks(machine, checks)
    await send()
    return true
  } catch (error) {
    if (error instanceof Refused) return false
    app.log.error(name, error)
    // A connection that is lost meanwhile is told anyway.
    if (machine.driver) app.showToast(failure, 'error')
    return false
  }
}

interface ConfigOptions {
  key?: string
  checks?: readonly Check[]
  failure?: string
}

/** Changes settings that the machine keeps under names of its own, which are also those in its info. */
export const writeConfig = (
  machine: Machine,
  values: Readonly<Record<string, unknown>>,
  { key = Object.keys(values)[0], checks, failure }: ConfigOptions = {},
): Promise<boolean> =>
  changeSetting(
    machine,
    key,
    async () => {
      await machine.driver!.configure!(values, key)
      machine.update(values)
    },
    checks,
    failure,
  )
