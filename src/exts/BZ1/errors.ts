import type { Alarm } from '@lathmere/framework'
import type { Bz1Info } from './info'

const alarm = (code: string, more: Partial<Alarm> = {}): Alarm => ({
  ...{ code, msg: `device.bz1.error.${code.toLowerCase().replaceAll(' ', '_')}`, canBeIgnored: false },
  ...more,
})

const HOW_TO_FIX = { faqLabelKey: 'device.bz1.error.help_btn' }

/** What the machine reports when something is wrong, word for word. */
export const ERRORS: readonly Alarm[] = [
  ...['M222 S4', 'M222 S7', 'M222 S20', 'M222 S21', 'M222 S22'].map((code) => alarm(code)),
  ...['M53 S0', 'M53 T0', 'M53 W0', 'M53 W1', 'M8'].map((code) => alarm(code)),
  ...['M53 C1', 'M53 C2', 'M53 W2'].map((code) => alarm(code, HOW_TO_FIX)),
  ...['M363 S0', 'M363 S2', 'M363 S4', 'M363 S5'].map((code) => alarm(code)),
  alarm('M363 S3', { canBeClosed: true }),
  alarm('M222 S9', { type: 'fire' }),
  alarm('M53 F5', { type: 'fire' }),
  alarm('M53 L1', { canBeIgnored: true, isNeedless: (info) => !(info as Bz1Info).remindsOfCleaning }),
]

/** Of the older air pump, by the numbers of what is wrong with it. */
export const pumpAlarm = (faults: readonly number[]): Alarm => ({ ...alarm('M53 B1'), code: faults.join(' ') })

/** The machine names the states of its probe otherwise when it is asked. */
const PROBE_ALARMS: Readonly<Record<number, string | undefined>> = {
  ...{ 0: 'M363 S0', 2: 'M363 S3', 3: 'M363 S2', 4: 'M363 S4', 5: 'M363 S5' },
}
export const probeAlarm = (state: number | undefined): string | undefined => PROBE_ALARMS[state ?? NaN]
