import type { Bz1, Bz1Info } from './info'

/** Settings that the machine itself does not keep. */
type Kept = Pick<Bz1Info, 'airGears' | 'feederReturns' | 'remindsOfCleaning' | 'sentFrom' | 'lastPointing'>

const keyOf = ({ snCode }: Bz1Info) => `BZ1_SETTINGS_${snCode}`

function readKept({ info, app }: Bz1): Partial<Kept> {
  try {
    return JSON.parse(app.storage.getItem(keyOf(info)) ?? '{}')
  } catch {
    return {}
  }
}

export const recallKept = (machine: Bz1): void => machine.update(readKept(machine))

/** Keeps values for this machine, until the phone forgets it. */
export function keepFields(machine: Bz1, fields: Partial<Kept>): void {
  machine.update(fields)
  machine.app.storage.setItem(keyOf(machine.info), JSON.stringify({ ...readKept(machine), ...fields }))
}
