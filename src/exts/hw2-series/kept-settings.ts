import type { Hw2, Kept } from './info'

const keyOf = (snCode: string) => `HW2_SETTINGS:${snCode}`

export const keptSettings = (snCode: string): Partial<Kept> =>
  JSON.parse(localStorage.getItem(keyOf(snCode)) ?? '{}') as Partial<Kept>

/** Keeps values for this machine, also after a restart of the application. */
export function keepValues(machine: Hw2, values: Partial<Kept>): void {
  const { snCode } = machine.info
  machine.update(values)
  if (snCode) localStorage.setItem(keyOf(snCode), JSON.stringify({ ...keptSettings(snCode), ...values }))
}
