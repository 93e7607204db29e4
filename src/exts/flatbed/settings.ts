import { connected, sliderRow, writeConfig, type Machine } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import type { FlatbedInfo } from './info'

/** The checks of settings that can be changed while the machine works. */
export const ANY_TIME = { checks: [connected] }

/** The slider of a setting that the machine keeps. */
export const slider = <Info extends FlatbedInfo>(
  machine: Machine<Info, any>,
  name: keyof Info & string,
  label: string,
  attrs: { min: number; max: number; suffix: string },
): SettingItem =>
  sliderRow(name, label, machine.info[name] ?? attrs.min, attrs, (value) =>
    writeConfig(machine, { [name]: value }, ANY_TIME),
  )
