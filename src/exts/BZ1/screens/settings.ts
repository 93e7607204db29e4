import { onRepeated, PROCESSING_MODE } from '@lathmere/common'
import {
  changeSetting,
  connected,
  exportRow,
  isWorking,
  LOCATE_MODE,
  logRow,
  switchRow,
  usageSection,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import { LEAST_PERCENT, type AirGears } from '../air'
import type { Bz1, Bz1Info } from '../info'
import { keepFields } from '../kept'
import { EXHAUST_TIME, FLAME_ALARM } from '../setting-lines'

const POINTERS = [
  { value: LOCATE_MODE.RED_CROSS, label: 'device.setting.red_cross' },
  { value: LOCATE_MODE.LOW_LIGHT, label: 'device.setting.laser_spot' },
]
const ANY_TIME = { checks: [connected] }

/** The slider of a setting that the machine keeps. */
const slider = (
  machine: Bz1,
  name: keyof Bz1Info & string,
  label: string,
  attrs: { min: number; max: number; suffix: string; initial?: number },
): SettingItem => ({
  id: name,
  type: 'sliderTips',
  label,
  value: machine.info[name] ?? attrs.initial ?? attrs.min,
  attrs: {
    ...attrs,
    step: 1,
    fractionDigits: 0,
    onUpdateValue: (value: number) => writeConfig(machine, { [name]: value }, ANY_TIME),
  },
})

const onOff = (machine: Bz1, name: keyof Bz1Info & string, label: string): SettingItem =>
  switchRow(name, label, machine.info[name], (isOn) => writeConfig(machine, { [name]: isOn }, ANY_TIME))

async function watchForFlames(machine: Bz1, isOn: boolean): Promise<void> {
  const question = { title: 'device.modal.tip', content: 'device.bz1.flame_alarm_confirm_content' }
  const isWanted =
    isOn || (await machine.app.ask({ ...question, yes: 'device.common.yes', no: 'device.common.no' })) === 'yes'
  if (isWanted) await writeConfig(machine, { flameAlarm: isOn ? FLAME_ALARM.HIGH : FLAME_ALARM.OFF })
}

const GEARS = ['device.common.off', '1', '2', '3', '4'].map((label, value) => ({ label, value }))

/** Settings of the air that blows the smoke away while the laser works. */
function airRows(machine: Bz1): SettingItem[] {
  const { airPump, airPumpV2, airGears } = machine.info
  const gear = (name: keyof AirGears, label: string): SettingItem => ({
    id: `${name}Air`,
    type: 'picker',
    label,
    value: airGears[name],
    hidden: !airPump || airPumpV2,
    attrs: {
      options: GEARS,
      onUpdateValue: (value: number) => keepFields(machine, { airGears: { ...airGears, [name]: value } }),
    },
  })
  return [
    gear('cut', 'device.bz1.air_cut'),
    gear('engrave', 'device.bz1.air_engrave'),
    {
      ...slider(machine, 'airflow', 'device.bz1.air_cut', { min: LEAST_PERCENT, max: 100, suffix: '%' }),
      hidden: !airPumpV2,
    },
    {
      ...slider(machine, 'airAssistCloseDelay', 'device.bz1.air_delay', { min: 0, max: 60, suffix: 's' }),
      hidden: !airPump && !airPumpV2,
    },
  ]
}

/** Settings of the machine itself. */
function workSettings(machine: Bz1, exportProgram: () => unknown): SettingItem[] {
  const { info, app } = machine
  const time = { min: 1, max: 600, suffix: 's', initial: EXHAUST_TIME }
  const isFeeding = app.editor.page.mode === PROCESSING_MODE.LASER_CONVEYOR_FEEDER
  return [
    {
      id: 'gMode',
      type: 'picker',
      label: 'device.setting.position_mode',
      value: info.gMode,
      attrs: {
        options: POINTERS,
        disabled: isWorking(machine),
        onUpdateValue: (gMode: number) => changeSetting(machine, 'gMode', () => machine.driver!.locateBy(gMode)),
      },
    },
    switchRow('flameAlarmSensitivity', 'device.setting.flame_alarm', info.flameAlarm !== FLAME_ALARM.OFF, (isOn) =>
      watchForFlames(machine, isOn),
    ),
    onOff(machine, 'moveStop', 'device.setting.stop_move'),
    {
      ...onOff(machine, 'beeperEnable', 'device.setting.beeper_enable'),
      tips: { content: 'device.setting.beeper_enable_tip' },
    },
    slider(machine, 'fillLight', 'device.setting.fill_light_brightness', { min: 0, max: 100, suffix: '%' }),
    ...airRows(machine),
    onOff(machine, 'smokingFan', 'device.hw2.smoking_fan'),
    { ...slider(machine, 'purifierTimeout', 'device.hw2.exhaust_time', time), hidden: !info.smokingFan },
    {
      ...switchRow('feederReturns', 'device.hw2.finish_reset', info.feederReturns, (feederReturns) =>
        keepFields(machine, { feederReturns }),
      ),
      hidden: !isFeeding,
    },
    switchRow('cleaning', 'device.bz1.clean_reminder', info.remindsOfCleaning, (remindsOfCleaning) =>
      keepFields(machine, { remindsOfCleaning }),
    ),
    exportRow(machine, exportProgram),
    logRow(machine, 'txt'),
  ]
}

/** Taps that start the pump's test, and the time for them (ms). */
const TAPS = 5
const TAP_TIME = 5000

export function settings(machine: Bz1, exportProgram: () => unknown): () => readonly SettingEntry[] {
  // The maker's service tests the pump by tapping the label several times.
  const labelClick = onRepeated(TAPS, TAP_TIME, () => machine.driver?.testAirPump())
  return () => [
    usageSection(machine.info),
    {
      id: 'deviceSetting',
      label: 'device.setting.setting',
      labelClick,
      formData: workSettings(machine, exportProgram),
    },
  ]
}
