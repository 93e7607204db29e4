import { connected, textRow, writeConfig, type Machine, type SettingEntry } from '@lathmere/framework'
import { translate, type SettingItem } from '@lathmere/kit'
import type { FlatbedInfo } from './info'

/** These can be changed while the machine works. */
export const ANY_TIME = { checks: [connected] }

/** Of a setting that the machine keeps. */
export const slider = <Info extends FlatbedInfo>(
  machine: Machine<Info, any>,
  name: keyof Info & string,
  label: string,
  attrs: { min: number; max: number; suffix: string },
): SettingItem => ({
  ...{ id: name, type: 'sliderTips', label: `device.setting.${label}`, value: machine.info[name] ?? attrs.min },
  attrs: {
    ...{ ...attrs, step: 1, fractionDigits: 0 },
    onUpdateValue: (value: number) => writeConfig(machine, { [name]: value }, ANY_TIME),
  },
})

/** How much it has worked. */
export function usage({ workTime, workTimes, standByTime }: FlatbedInfo): SettingEntry {
  const row = (id: string, label: string, unit: string, value = 0) =>
    textRow(id, `${value} ${translate(`device.setting.${unit}`)}`, `device.setting.${label}`)
  return {
    ...{ id: 'workInfo', label: 'device.setting.work_info' },
    formData: [
      row('workTime', 'working_time', 'hour', workTime),
      row('workTimes', 'operating_times', 'time', workTimes),
      row('standbyTime', 'standby_time', 'hour', standByTime),
    ],
  }
}
