/*
 * Defines the settings page: limits that the series' page takes, and rows of its own. The
 * percentages are written to the machine under the names that `info` uses, while the boost goes
 * through keepValues. The same canBoost that hides its row also lets the driver switch the boost
 * off on older software, so the two agree.
 */
import { switchRow, writeConfig } from '@lathmere/framework'
import type { SettingItem } from '@lathmere/kit'
import type { Hw2 } from '../hw2-series/info'
import { keepValues } from '../hw2-series/kept-settings'
import { percentRow, settingsBy, softwareOf } from '../hw2-series/screens/settings'
import type { Hw3 } from './info'

/** First software that can speed up faster. */
const BOOST_SINCE = 4
export const canBoost = (machine: Hw2): boolean => softwareOf(machine) >= BOOST_SINCE

const LEAST_POWER = [1, 10] as const
const USUAL_POWER = 5

export const settings = settingsBy({
  fanSince: 0,
  buzzerSince: 0,
  leastAir: 10,
  own(machine: Hw3): SettingItem[] {
    // The default covers only undefined: a fan speed of 0 stays 0. The powers use `||` below, so
    // that 0, which lies outside 1 to 10, is shown as 5.
    const { motionMinPowerCarve, motionMinPowerCutting, smokeFanSpeed = 100, isXAxisAccelBoost } = machine.info
    // `name` serves both as the row's name and as the key that is written.
    const row = (name: string, label: string, value: number, range: readonly [number, number]) =>
      percentRow(name, label, value, range, (percent) => writeConfig(machine, { [name]: percent }))
    return [
      row('motionMinPowerCarve', 'device.hw3.low_power_engrave', motionMinPowerCarve || USUAL_POWER, LEAST_POWER),
      row('motionMinPowerCutting', 'device.hw2.low_power', motionMinPowerCutting || USUAL_POWER, LEAST_POWER),
      row('smokeFanSpeed', 'device.hw3.smoke_fan_speed', smokeFanSpeed, [10, 100]),
      {
        ...switchRow('xAxisBoost', 'device.hw3.x_axis_boost', isXAxisAccelBoost, (isOn) =>
          keepValues(machine, { isXAxisAccelBoost: isOn }),
        ),
        tips: { content: 'device.hw3.x_axis_boost_tip' },
        hidden: !canBoost(machine),
      },
    ]
  },
})
