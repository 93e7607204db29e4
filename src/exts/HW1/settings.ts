/*
 * Builds the setting entries of a machine: its usage, its switches and links, and its work
 * parameters. The machine is bound first, and the function that comes back makes the entries on
 * each call.
 */
import {
  linkRow,
  logRow,
  pageAbout,
  switchRow,
  usageSection,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import { isPad } from '@lathmere/kit'
import type { Flatbed } from '../flatbed/info'
import { ANY_TIME, slider } from '../flatbed/settings'

/** Facts and settings of the machine itself. */
export const settings = (machine: Flatbed) => (): readonly SettingEntry[] => {
  // Read inside the inner function, so that each call shows the info of that moment. On a pad the
  // row of import tips stays but gets no page to open.
  const { info } = machine
  return [
    usageSection(info),
    {
      id: 'deviceSetting',
      label: 'device.setting.setting',
      formData: [
        switchRow('purifierCheck', 'device.setting.purifier_check', info.purifierCheck, (purifierCheck) =>
          writeConfig(machine, { purifierCheck }, ANY_TIME),
        ),
        linkRow('importTips', 'device.setting.import_tips', isPad() ? undefined : pageAbout(machine, 'importTips')),
        logRow(machine),
      ],
    },
    {
      id: 'workParam',
      label: 'device.setting.work_param',
      formData: [
        slider(machine, 'purifierTimeout', 'device.setting.purifier_timeout', { min: 5, max: 120, suffix: 's' }),
        slider(machine, 'laserPower', 'device.setting.output_power', { min: 1, max: 15, suffix: '%' }),
      ],
    },
  ]
}
