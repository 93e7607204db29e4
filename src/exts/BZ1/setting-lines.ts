import { flowOf } from './air'
import type { Bz1Info } from './info'

/** Seconds for which the fan goes on where nobody has set it. */
export const EXHAUST_TIME = 30
export const FLAME_ALARM = { HIGH: 0, OFF: 2 }

type Values = Partial<Bz1Info>

/** Commands that change the machine's settings, by their names in its info. */
const LINES: { readonly [Name in keyof Bz1Info]?: (value: any, info: Bz1Info) => string } = {
  flameAlarm: (level) => `M340 S1 A${level}`,
  fillLight: (level) => `M13 A${level}B${level}`,
  moveStop: (isOn) => `M318 N${Number(isOn)}`,
  beeperEnable: (isOn) => `M21 S${Number(isOn)}`,
  airAssistCloseDelay: (seconds) => `M1099 T${seconds}`,
  airflow: (percent) => `M9009 S${flowOf(percent)}`,
  smokingFan: (isOn, { purifierTimeout = EXHAUST_TIME }) => (isOn ? `M7 N1 D${purifierTimeout}` : 'M7 N0'),
  purifierTimeout: (seconds) => `M7 D${seconds}`,
}

export const settingLines = (info: Bz1Info, values: Values): string[] =>
  Object.entries(values).flatMap(([name, value]) => LINES[name as keyof Bz1Info]?.(value, info) ?? [])
