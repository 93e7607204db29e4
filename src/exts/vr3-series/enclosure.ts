import type { Check, Report } from '@lathmere/framework'
import { coverClosed } from '../vr/checks'
import type { Vr3, Vr3Info } from './info'

/** An enclosure counts as closed when all its sensors see it so. */
export function readLid(info: Vr3Info, { type, info: sensor }: Report): Partial<Vr3Info> {
  const { lidSensors } = info
  if (!lidSensors) return { isCoverOpen: type === 'OPEN' }
  // Until a sensor speaks, the machine's answer at the connection counts for it.
  const { openSensors = info.isCoverOpen === false ? [] : lidSensors } = info
  const open = lidSensors.filter((name) => (name === sensor ? type !== 'CLOSE' : openSensors.includes(name)))
  return { openSensors: open, isCoverOpen: open.length > 0, ...(!open.length && { lidDialog: undefined }) }
}

/** Refuses an open enclosure: no user can do without this check. */
export const enclosureClosed: Check<Vr3> = {
  name: 'enclosure',
  refuses: (machine, about) => !!machine.info.lidSensors && coverClosed.refuses(machine, about),
  explain: (machine) => machine.update({ lidDialog: 'close' }),
}
