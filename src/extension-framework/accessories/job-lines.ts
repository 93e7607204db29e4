import type { Machine } from '../machine/machine'
import type { AccessoryInfo } from './records'

const FAN_GEAR = 3
const PURIFIER_GEAR = 2

/** The fan's gear for a job: that of the material; a quiet fan stays one below, but runs. */
export function jobFanGear({ fan, materialGears }: AccessoryInfo): number {
  const gear = materialGears?.fan || FAN_GEAR
  return fan?.isQuiet && gear > 1 ? gear - 1 : gear
}

/** What a job's program tells them; those that are not there hear nothing. */
export const accessoryLines = (info: AccessoryInfo) => ({
  head: `M9064 B${jobFanGear(info)}\nM9039 C${info.materialGears?.purifier || PURIFIER_GEAR}`,
  tail: 'M9064 B0\nM9039 C0',
})

/** Materials tell how much they smoke. */
export function takeGears(machine: Machine, materialId: unknown): void {
  const { fanGear: fan, purifierGear: purifier } =
    machine.app.form.materials.find(({ id }) => id === materialId) ?? ({} as Record<string, undefined>)
  machine.update({ materialGears: { fan, purifier } })
}
