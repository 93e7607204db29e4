import { pass, Refused } from '@lathmere/framework'
import type { Tk } from '../info'

/** Runs an action when the machine is free; otherwise the user is told why not. Answers whether it was done. */
export async function whenIdle(machine: Tk, name: string, action: () => unknown): Promise<boolean> {
  const { host, model } = machine
  let hasBegun = false
  try {
    await pass(machine, model.checks.change)
    hasBegun = true
    await action()
    return true
  } catch (error) {
    if (error instanceof Refused) return false
    host.log.error(name, error)
    // A connection that is lost meanwhile is told anyway.
    if (!hasBegun && machine.driver) host.tell('device.process.request_status_fail', 'error')
    return false
  }
}
