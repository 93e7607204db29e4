import { PROCESSING_MODE } from '@lathmere/common'
import {
  buttonRow,
  exportRow,
  groupRow,
  logRow,
  pageAbout,
  switchRow,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { commonRows } from '../../vr/screens/settings-rows'
import { openExtenderWizard } from '../extender/offer'
import type { Vr1 } from '../info'
import { delaySettings } from './delay-settings'

/** Settings of the machine itself. */
function workSettings(machine: Vr1, exportProgram: () => unknown, coverRows: readonly SettingItem[]): SettingItem[] {
  const { app, info } = machine
  const onOff = (id: string, label: string, name: keyof typeof info): SettingItem =>
    switchRow(id, label, info[name], (isOn) => writeConfig(machine, { [name]: isOn }))
  const common = commonRows(machine, 0)
  const learnMore = { label: 'device.setting.infrared_light_preheat_info_link', href: pageAbout(machine, 'irPreheat') }
  return [
    onOff('flameAlarmSensitivity', 'device.setting.flame_alarm', 'flameAlarm'),
    {
      ...groupRow('extendCalibrationEntryGroup', 'device.laser_extend.extend_install_calibration', [
        buttonRow('extendCalibration', 'device.laser_extend.calibrate', { onClick: () => openExtenderWizard(machine) }),
      ]),
      hidden: app.editor.page.mode !== PROCESSING_MODE.LASER_EXTENDER,
    },
    common.handHeld,
    common.cover,
    ...coverRows,
    {
      ...onOff('irPreHeat', 'device.setting.infrared_light_preheat', 'enablePreheat'),
      tips: { content: { text: 'device.setting.infrared_light_preheat_info', button: learnMore } },
    },
    common.beeper,
    common.exhaust,
    exportRow(machine, exportProgram),
    logRow(machine),
  ]
}

/** The settings, with the rows that newer models have below that of the cover. */
export const vr1Settings =
  (coverRows: (machine: Vr1) => readonly SettingItem[] = () => []) =>
  (machine: Vr1, exportProgram: () => unknown): (() => readonly SettingEntry[]) => {
    const delays = delaySettings(machine)
    return () => [
      {
        id: 'deviceSetting',
        label: 'device.setting.setting',
        formData: workSettings(machine, exportProgram, coverRows(machine)),
      },
      delays(),
    ]
  }
