import { PROCESSING_MODE } from '@lathmere/common'
import {
  buttonRow,
  connected,
  exportRow,
  groupRow,
  logRow,
  pageAbout,
  switchRow,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { openExtenderWizard } from '../extender/offer'
import type { Vr1 } from '../info'
import { delaySettings } from './delay-settings'

/** These can be changed while it works. */
const ANY_TIME = [connected]

/** What the user changes on the machine itself. */
function workSettings(machine: Vr1, exportProgram: () => unknown, coverRows: readonly SettingItem[]): SettingItem[] {
  const { host, info } = machine
  const onOff = (id: string, label: string, name: keyof typeof info): SettingItem =>
    switchRow(id, `device.setting.${label}`, info[name], (isOn) => writeConfig(machine, { [name]: isOn }))
  const learnMore = { label: 'device.setting.infrared_light_preheat_info_link', href: pageAbout(machine, 'irPreheat') }
  return [
    onOff('flameAlarmSensitivity', 'flame_alarm', 'flameAlarm'),
    {
      ...groupRow('extendCalibrationEntryGroup', 'device.laser_extend.extend_install_calibration', [
        buttonRow('extendCalibration', 'device.laser_extend.calibrate', { onClick: () => openExtenderWizard(machine) }),
      ]),
      hidden: host.editor.pageValues.mode !== PROCESSING_MODE.LASER_EXTENDER,
    },
    switchRow('handHeld', 'device.setting.stop_move', info.workingMode === 'NORMAL', (isOn) =>
      writeConfig(machine, { workingMode: isOn ? 'NORMAL' : 'HANDLE' }),
    ),
    {
      ...onOff('openGapStop', 'open_gap_stop_work', 'gapCheck'),
      tips: { content: 'device.setting.open_gap_stop_tips' },
    },
    ...coverRows,
    {
      ...onOff('irPreHeat', 'infrared_light_preheat', 'enablePreheat'),
      tips: { content: { text: 'device.setting.infrared_light_preheat_info', button: learnMore } },
    },
    {
      ...switchRow('beepEnable', 'device.setting.beeper_enable', info.beepEnable, (beepEnable) =>
        writeConfig(machine, { beepEnable }, { checks: ANY_TIME }),
      ),
      tips: { content: 'device.setting.beeper_enable_tip' },
    },
    {
      ...{ id: 'purifierTimeout', type: 'sliderTips', label: 'device.setting.purifier_timeout' },
      ...{ value: info.purifierTimeout ?? 10, hidden: !info.purifierExist },
      attrs: {
        ...{ min: 0, max: 600, fractionDigits: 0, suffix: 's' },
        onUpdateValue: (purifierTimeout: number) =>
          writeConfig(machine, { purifierTimeout }, { key: 'setPurifierTimeout', checks: ANY_TIME }),
      },
    },
    exportRow(machine, exportProgram),
    logRow(machine),
  ]
}

/** With the rows that newer models have below that of the cover. */
export const vr1Settings =
  (coverRows: (machine: Vr1) => readonly SettingItem[] = () => []) =>
  (machine: Vr1, exportProgram: () => unknown): (() => readonly SettingEntry[]) => {
    const delays = delaySettings(machine)
    return () => [
      {
        ...{ id: 'deviceSetting', label: 'device.setting.setting' },
        formData: workSettings(machine, exportProgram, coverRows(machine)),
      },
      delays(),
    ]
  }
