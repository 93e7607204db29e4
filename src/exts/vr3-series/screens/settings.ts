import {
  busy,
  buttonRow,
  changeSetting,
  connected,
  exportRow,
  groupRow,
  logRow,
  switchRow,
  writeConfig,
  type ExportPage,
  type SettingEntry,
} from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { openFlameAlarm } from '../../vr/light'
import { ANY_TIME, commonRows } from '../../vr/screens/settings-rows'
import { findHome } from '../focus'
import { percentOf } from '../lights'
import type { Vr3 } from '../info'
import { sharePackage } from '../package'
import { openCalibration } from './calibration/open-calibration'

const READY = [connected, busy]

async function switchFlameAlarm(machine: Vr3, isOn: boolean): Promise<void> {
  if (isOn) {
    await changeSetting(machine, 'flameAlarm', () => openFlameAlarm(machine), READY)
    return
  }
  const answer = await machine.app.ask({
    title: 'device.modal.closeFlameAlarm',
    content: 'device.setting.flame_alarm_confirm',
    yes: 'device.common.yes',
    no: 'device.common.no',
  })
  if (answer === 'yes') await writeConfig(machine, { flameAlarm: false })
}

const SENSITIVITIES = [
  { value: 0, label: 'device.hw2.flame_sensitivity_low' },
  { value: 2, label: 'device.hw2.flame_sensitivity_hight' },
]

/** Settings of the machine itself. */
function workSettings(machine: Vr3, exportPage: ExportPage): SettingItem[] {
  const { info } = machine
  const common = commonRows(machine, 1)
  return [
    switchRow('flameAlarm', 'device.setting.flame_alarm', info.flameAlarm, (isOn) => switchFlameAlarm(machine, isOn)),
    {
      id: 'flameLevelHLSelect',
      type: 'picker',
      label: 'device.hw2.flame_sensitivity',
      value: info.flameLevelHLSelect,
      hidden: !info.flameAlarm,
      attrs: {
        options: SENSITIVITIES,
        onUpdateValue: (level: number) => writeConfig(machine, { flameLevelHLSelect: level, flameAlarm: true }),
      },
    },
    common.handHeld,
    { ...common.cover, hidden: !!info.lidSensors },
    common.beeper,
    {
      id: 'fillLight',
      type: 'sliderTips',
      label: 'device.setting.fill_light_brightness',
      value: percentOf(info.fillLightBrightness),
      attrs: {
        min: 0,
        max: 100,
        fractionDigits: 0,
        suffix: '%',
        onUpdateValue: (percent: number) =>
          changeSetting(machine, 'setFillLight', () => machine.driver!.setFillLight(percent)),
      },
    },
    { ...common.exhaust, label: 'device.qx402.smoke_exhaust_time', hidden: false },
    {
      ...groupRow('zReset', 'device.qx402.z_reset_modal', [
        buttonRow('findHome', 'device.qx402.reset', { loading: info.isHoming, onClick: () => findHome(machine) }),
      ]),
      tips: { content: 'device.qx402.z_reset_tip' },
    },
    groupRow('calibration', 'device.qx402.red_blue_text.calibration', [
      buttonRow('startCalibration', 'device.qx402.start_calibration', {
        onClick: () => changeSetting(machine, 'calibration', () => openCalibration(machine)),
      }),
    ]),
    {
      ...switchRow('purifierBeepEnable', 'device.qx402.purifier_beep_enable', info.purifierBeepEnable, (isOn) =>
        writeConfig(machine, { purifierBeepEnable: isOn }, { checks: ANY_TIME }),
      ),
      hidden: !info.purifierExist,
    },
    exportRow(machine, exportPage),
    {
      ...groupRow('exportQfGroup', 'device.qx402.export_qf', [
        buttonRow('exportQf', 'device.common.export', { onClick: () => exportPage(sharePackage) }),
      ]),
      hidden: !machine.app.editor.pageId,
    },
    logRow(machine),
  ]
}

export const vr3Settings = (machine: Vr3, exportPage: ExportPage) => (): readonly SettingEntry[] => [
  {
    id: 'deviceSetting',
    label: 'device.setting.setting',
    formData: workSettings(machine, exportPage),
  },
]
