import { partingChecks } from '../../checks/checks'
import type { Machine } from '../../machine/machine'
import { changeSetting } from './change'

export const LONGEST_NAME = 15

/**
 * Names that machines can keep: short, without the characters that take two places, and without the mark around them.
 */
export const cleanName = (text: string): string =>
  text
    .replace(/[\ud800-\udfff"]/g, '')
    .slice(0, LONGEST_NAME)
    .trim()

/**
 * Renames a machine. Its own network carries its name, and on that it is lost with the old one: the user is asked
 * first.
 */
export async function renameMachine(
  machine: Machine,
  text: string,
  askOnOwnNetwork?: () => Promise<boolean>,
): Promise<void> {
  const { app } = machine
  const name = cleanName(text)
  if (!name) return app.showToast('device.setting.name_is_empty')
  if (name === machine.info.name) return
  let isWanted = true
  const send = async () => {
    isWanted = !askOnOwnNetwork || (await askOnOwnNetwork())
    if (!isWanted) return
    await machine.driver!.rename!(name)
    machine.update({ name })
    app.remember(machine, { name })
  }
  const checks = askOnOwnNetwork && partingChecks(machine)
  const isDone = await changeSetting(machine, 'setDeviceName', send, checks)
  if (isDone && isWanted && askOnOwnNetwork) app.closeConnection(machine)
}
