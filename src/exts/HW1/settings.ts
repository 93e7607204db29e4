import { connected, linkRow, logRow, switchRow, textRow, writeConfig, type SettingEntry } from '@lathmere/framework'
import { isPad, translate, type SettingItem } from '@lathmere/kit'
import type { Flatbed, FlatbedInfo } from '../flatbed/info'

/** Of a setting that the machine keeps. */
const slider = (
  machine: Flatbed,
  name: keyof FlatbedInfo,
  label: string,
  attrs: { min: number; max: number; suffix: string },
): SettingItem => ({
  ...{ id: name, type: 'sliderTips', label, value: machine.info[name] ?? attrs.min },
  attrs: {
    ...{ ...attrs, step: 1, fractionDigits: 0 },
    onUpdateValue: (value: number) => writeConfig(machine, { [name]: value }, { checks: [connected] }),
  },
})

/** What the user sees and changes on the machine itself. */
export const settings = (machine: Flatbed) => (): readonly SettingEntry[] => {
  const { info, host } = machine
  const hours = (value = 0) => `${value} ${translate('device.setting.hour')}`
  return [
    {
      ...{ id: 'workInfo', label: 'device.setting.work_info' },
      formData: [
        textRow('workTime', hours(info.workTime), 'device.setting.working_time'),
        textRow(
          'workTimes',
          `${info.workTimes ?? 0} ${translate('device.setting.time')}`,
          'device.setting.operating_times',
        ),
        textRow('standbyTime', hours(info.standByTime), 'device.setting.standby_time'),
      ],
    },
    {
      ...{ id: 'deviceSetting', label: 'device.setting.setting' },
      formData: [
        switchRow('purifierCheck', 'device.setting.purifier_check', info.purifierCheck, (purifierCheck) =>
          writeConfig(machine, { purifierCheck }, { checks: [connected] }),
        ),
        linkRow('importTips', 'device.setting.import_tips', isPad() ? undefined : host.site('/doc/hw1/lightburn')),
        logRow(machine),
      ],
    },
    {
      ...{ id: 'workParam', label: 'device.setting.work_param' },
      formData: [
        slider(machine, 'purifierTimeout', 'device.setting.purifier_timeout', { min: 5, max: 120, suffix: 's' }),
        slider(machine, 'laserPower', 'device.setting.output_power', { min: 1, max: 15, suffix: '%' }),
      ],
    },
  ]
}
