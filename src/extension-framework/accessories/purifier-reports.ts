import { debounce, isEqual } from 'es-toolkit'
import { nameElsewhere, type Machine } from '../machine/machine'
import { mergeAccessory } from './accessory-list'
import { accessoryAlarm, FILTERS, isWorn, readPurifierReport, WORN_PERCENT } from './records'

/** Times after which the last report of a burst counts, and the last state of the filters in them (ms). */
const REPORT_DELAY = 800
const LIFE_DELAY = 1000

/** Answers what takes the lines that a purifier sends unasked, until the signal ends. */
export function purifierReader(machine: Machine, signal: AbortSignal): (line: string) => void {
  const keepLives = debounce((lives: readonly number[]) => updateLives(machine, lives), LIFE_DELAY, { signal })
  return debounce(
    (line: string) => {
      const { gear, lives, faults } = readPurifierReport(line)
      if (gear !== undefined) mergeAccessory(machine, 'purifier', { gear })
      for (const fault of faults) machine.alarms.raise(accessoryAlarm(`M9039 ${fault}`)!)
      if (lives.length) keepLives(lives)
    },
    REPORT_DELAY,
    { signal },
  )
}

/** Filters lose their life slowly: who has been told of one is not told again. */
function updateLives(machine: Machine, lives: readonly number[]): void {
  const { lives: before } = machine.info.purifier ?? {}
  if (isEqual(lives, before)) return
  const worn = FILTERS.filter((_, index) => isWorn(lives[index]) && !!before && before[index] > WORN_PERCENT)
  if (worn.length) void warnOfFilters(machine, worn)
  mergeAccessory(machine, 'purifier', { lives })
}

/** Leads to new filters where there is a shop. */
export async function warnOfFilters(machine: Machine, filters: readonly string[]): Promise<void> {
  const { app } = machine
  const filter = filters.map((name) => app.text(name)).join(app.language.startsWith('zh') ? '，' : ', ')
  const shop = app.site('/pages/shop/purifier-filters')
  const gotIt = 'device.common.got_it'
  const answer = await app.ask({
    machineName: nameElsewhere(machine),
    title: 'mobile.common.notice',
    content: 'device.plugin.filterWarning',
    values: { filter },
    ...(shop ? { yes: 'device.plugin.goBuy', no: gotIt } : { yes: gotIt }),
  })
  if (shop && answer === 'yes') await app.native.openWebInApp(shop)
}
