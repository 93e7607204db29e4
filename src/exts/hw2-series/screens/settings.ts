import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  buttonRow,
  changeSetting,
  exportRow,
  groupRow,
  logRow,
  modesOf,
  pageAbout,
  sliderRow,
  switchRow,
  textRow,
  usageSection,
  writeConfig,
  type SettingEntry,
} from '@lathmere/framework'
import { isPad, translate, type SettingItem } from '@lathmere/kit'
import { onBeforeUnmount, onMounted, ref } from 'vue'
import { FLAME_ALARM, watchForFlames } from '../checks'
import type { AirAssist, Hw2 } from '../info'
import { keepValues } from '../kept-settings'
import { knownSubType } from '../kinds'

/** The names of the builds. */
const SUB_TYPES = { '001': 'device.hw2.sub_type_one', '004': 'device.hw2.sub_type_four' }

/** Settings came with the machine's software: the third number of its version. */
export const softwareOf = ({ info }: Hw2) => Number(info.version.split('.')[2]) || 0

/** The rules in which the models differ. */
interface SettingRules {
  /** The software since which the exhaust fan and the buzzer can be set. */
  readonly fanSince: number
  readonly buzzerSince: number
  /** Percent of the air pump's strength. */
  readonly leastAir: number
  /** Rows that only this model has. */
  own(machine: Hw2): SettingItem[]
}

/** Seconds that the exhaust goes on after a job; without its own switch the shortest means off. */
const EXHAUST = { on: 5, off: 1 }

const onOrOff = (isOn: boolean) => (isOn ? 'on' : 'off')

async function switchFlameAlarm(machine: Hw2, isOn: boolean): Promise<void> {
  const { app } = machine
  const trackChange = (isDone: boolean) => isDone && app.track('setFire', { type: onOrOff(isOn) })
  if (isOn) {
    trackChange(await changeSetting(machine, 'flameLevelHLSelect', () => watchForFlames(machine)))
    return
  }
  const answer = await app.ask({
    title: 'device.modal.tip',
    content: 'device.setting.flame_alarm_confirm',
    yes: 'device.common.yes',
    no: 'device.common.no',
  })
  if (answer === 'yes') trackChange(await writeConfig(machine, { flameLevelHLSelect: 0 }))
}

/** The row of a setting in percent. */
export const percentRow = (
  id: string,
  label: string,
  value: number,
  [min, max]: readonly [number, number],
  onUpdateValue: (percent: number) => unknown,
): SettingItem => sliderRow(id, label, value, { min, max, suffix: '%' }, onUpdateValue)

function airRow(machine: Hw2, work: keyof AirAssist, least: number): SettingItem {
  const { airPumpConfig } = machine.info
  const [id, name] =
    work === 'cut' ? ['airPumpCut', 'device.processing_type.cut'] : ['airPumpEngrave', 'device.processing_type.engrave']
  const label = `${translate('device.setting.air_pump_title')} – ${translate(name)}`
  return percentRow(id, label, airPumpConfig[work], [least, 100], (percent) =>
    keepValues(machine, { airPumpConfig: { ...machine.info.airPumpConfig, [work]: percent } }),
  )
}

function exhaustRows(machine: Hw2, { fanSince }: SettingRules): SettingItem[] {
  const { purifierEnable, purifierTimeout } = machine.info
  const setTimeout = (seconds: number) => writeConfig(machine, { purifierTimeout: seconds })
  if (softwareOf(machine) < fanSince)
    return [
      switchRow('exhaustSwitch', 'device.hw2.exhaust', purifierTimeout !== EXHAUST.off, (isOn) =>
        setTimeout(isOn ? EXHAUST.on : EXHAUST.off),
      ),
    ]
  return [
    switchRow('smokingFanSwitch', 'device.hw2.smoking_fan', purifierEnable, async (isOn) => {
      if (!(await writeConfig(machine, { purifierEnable: isOn }))) return
      machine.app.track('smokeSwitch', { content: onOrOff(isOn) })
      if (isOn) await setTimeout(EXHAUST.on)
    }),
    {
      ...sliderRow(
        'purifierTimeout',
        'device.hw2.exhaust_time',
        purifierTimeout ?? EXHAUST.off,
        { min: 1, max: 60, suffix: 's' },
        setTimeout,
      ),
      hidden: !purifierEnable,
    },
  ]
}

function flameRows(machine: Hw2, { fanSince }: SettingRules): SettingItem[] {
  const { flameLevelHLSelect: level } = machine.info
  if (softwareOf(machine) < fanSince) return []
  return [
    switchRow('flameSensitivity', 'device.setting.flame_alarm', level, (isOn) => switchFlameAlarm(machine, isOn)),
    {
      id: 'flameLevelHLSelect',
      type: 'picker',
      label: 'device.hw2.flame_sensitivity',
      // None is chosen while nothing watches for flames.
      value: level || '–',
      hidden: !level && !isPad(),
      attrs: {
        options: [
          { value: FLAME_ALARM.low, label: 'device.hw2.flame_sensitivity_low' },
          { value: FLAME_ALARM.high, label: 'device.hw2.flame_sensitivity_hight' },
        ],
        async onUpdateValue(flameLevelHLSelect: number) {
          if (await writeConfig(machine, { flameLevelHLSelect }))
            machine.app.track('setFireLevel', { x: flameLevelHLSelect })
        },
      },
    },
  ]
}

const POWER_CUT = 'M37S'

const HW2_RULES: SettingRules = {
  fanSince: 16,
  buzzerSince: 18,
  leastAir: 30,
  own: (machine) => [
    percentRow(
      'motionPowerCut',
      'device.hw2.low_power',
      Number(machine.info.motionPowerCut?.replace(POWER_CUT, '')) || 5,
      [1, 10],
      (percent) => writeConfig(machine, { motionPowerCut: POWER_CUT + percent }),
    ),
  ],
}

/** The gauge is hardly ever calibrated: only who knows the keys finds it, until the settings are closed. */
function useGaugeRow(machine: Hw2): () => SettingItem {
  const isShown = ref(false)
  function read(event: KeyboardEvent): void {
    if (!event.shiftKey || !(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'c') return
    event.preventDefault()
    isShown.value = true
  }
  onMounted(() => window.addEventListener('keydown', read))
  onBeforeUnmount(() => window.removeEventListener('keydown', read))
  const href = pageAbout(machine, 'gauge')
  return (): SettingItem => ({
    ...groupRow('accurateCalibration', 'device.setting.ranging', [
      buttonRow('calibrate', 'device.setting.calibrate', { href }),
    ]),
    hidden: !isShown.value || !href,
  })
}

/** Settings of the machine, and of the way in which it is used. */
function workSettings(machine: Hw2, exportProgram: () => unknown, rules: SettingRules): SettingItem[] {
  const { info } = machine
  const { snCode, isCheckDrawer, isFinishReset, isExposureIncrease, fillLightBrightness = 0 } = info
  const hasFeeder = knownSubType(snCode) === '004'
  const usesFeeder = modesOf(machine).some(({ value, disabled }) => value === MODE.LASER_CONVEYOR_FEEDER && !disabled)
  return [
    {
      ...switchRow('checkDrawer', 'device.setting.check_drawer', isCheckDrawer, (isOn) =>
        keepValues(machine, { isCheckDrawer: isOn }),
      ),
      hidden: !hasFeeder,
    },
    {
      ...switchRow('finishReset', 'device.hw2.finish_reset', isFinishReset, (isOn) =>
        keepValues(machine, { isFinishReset: isOn }),
      ),
      hidden: !usesFeeder,
    },
    ...exhaustRows(machine, rules),
    {
      ...switchRow('exposureIncrease', 'device.hw2.exposure_increase', isExposureIncrease, (isOn) =>
        keepValues(machine, { isExposureIncrease: isOn }),
      ),
      tips: { content: 'device.hw2.exposure_increase_tip' },
    },
    {
      ...switchRow('beepSwitch', 'device.hw2.buzzer', info.beepEnable, (beepEnable) =>
        writeConfig(machine, { beepEnable }),
      ),
      hidden: softwareOf(machine) < rules.buzzerSince,
    },
    ...flameRows(machine, rules),
    percentRow(
      'fillLight',
      'device.setting.fill_light_brightness',
      Math.round((fillLightBrightness / 255) * 100),
      [0, 100],
      (percent) => writeConfig(machine, { fillLightBrightness: Math.round((percent * 255) / 100) }),
    ),
    airRow(machine, 'engrave', rules.leastAir),
    airRow(machine, 'cut', rules.leastAir),
    ...rules.own(machine),
    exportRow(machine, exportProgram),
    logRow(machine),
  ]
}

export const settingsBy =
  (rules: SettingRules) =>
  (machine: Hw2, exportProgram: () => unknown): (() => readonly SettingEntry[]) => {
    const gaugeRow = useGaugeRow(machine)
    return () => {
      const subType = knownSubType(machine.info.snCode)
      const build = translate(subType ? SUB_TYPES[subType] : 'device.hw2.sub_type_undefined')
      return [
        {
          id: 'base',
          label: 'device.setting.basic',
          formData: [textRow('subType', build, 'device.hw2.sub_type_lable')],
        },
        usageSection(machine.info),
        {
          id: 'deviceSetting',
          label: 'device.setting.setting',
          formData: [gaugeRow(), ...workSettings(machine, exportProgram, rules)],
        },
      ]
    }
  }

export const settings = settingsBy(HW2_RULES)
