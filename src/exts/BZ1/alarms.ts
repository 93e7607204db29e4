import { CLEAN_LENS, Refused, type Alarm } from '@lathmere/framework'
import { FLAME_PICTURE } from '@lathmere/kit'
import { PICTURES } from './alarm-pictures'
import type { Bz1, Bz1Info } from './info'

const alarm = (code: string, msg: string, more: Partial<Alarm> = {}): Alarm => ({
  code,
  msg,
  canBeIgnored: false,
  ...more,
})

const BASEPLATE = {
  faqLabelKey: 'device.bz1.error.help_btn',
  helpPage: 'baseplate',
  img: PICTURES.baseplate,
} satisfies Partial<Alarm>
const LEFT_OUT = { helpPage: 'probe', img: PICTURES.probeOut } satisfies Partial<Alarm>

/** The probe hangs out. */
export const PROBE_OUT = 'M363 S3'

/** Brings a probe that hangs out back, as the user has agreed. */
const resetProbe = ({ driver, app }: Bz1) =>
  driver?.resetProbe().catch((error) => {
    app.log.error('the probe was not reset', error)
    // An alarm that has ended it speaks for itself.
    const isTold = error instanceof Refused || ALARMS.some(({ code }) => code === error.message)
    if (!isTold) app.showToast('device.process.request_status_fail', 'error')
  })

/** Alarms by the machine's reports, word for word. */
export const ALARMS: readonly Alarm[] = [
  alarm('M222 S4', 'device.bz1.error.m222_s4'),
  alarm('M222 S7', 'device.bz1.error.m222_s7'),
  alarm('M222 S20', 'device.bz1.error.m222_s20'),
  alarm('M222 S21', 'device.bz1.error.m222_s21'),
  alarm('M53 S0', 'device.bz1.error.m53_s0'),
  alarm('M53 T0', 'device.bz1.error.m53_t0'),
  alarm('M8', 'device.bz1.error.m8'),
  alarm('M222 S22', 'device.bz1.error.m222_s22', { helpPage: 'laser' }),
  alarm('M53 W0', 'device.bz1.error.m53_w0', { helpPage: 'temperature', img: PICTURES.warm }),
  alarm('M53 W1', 'device.bz1.error.m53_w1', { helpPage: 'temperature', img: PICTURES.hot }),
  alarm('M53 C1', 'device.bz1.error.m53_c1', BASEPLATE),
  alarm('M53 C2', 'device.bz1.error.m53_c2', BASEPLATE),
  alarm('M53 W2', 'device.bz1.error.m53_w2', BASEPLATE),
  alarm('M363 S0', 'device.bz1.error.m363_s0', { helpPage: 'probe', img: PICTURES.probeMissed }),
  alarm('M363 S2', 'device.bz1.error.m363_s2', { helpPage: 'probe', img: PICTURES.probeBroken }),
  alarm('M363 S4', 'device.bz1.error.m363_s4', LEFT_OUT),
  alarm('M363 S5', 'device.bz1.error.m363_s5', LEFT_OUT),
  alarm(PROBE_OUT, 'device.bz1.error.m363_s3', {
    ...LEFT_OUT,
    canBeClosed: true,
    confirmLabelKey: 'device.bz1.to_reset',
    confirmAction: (machine) => void resetProbe(machine as Bz1),
  }),
  alarm('M222 S9', 'device.bz1.error.m222_s9', { type: 'fire' }),
  alarm('M53 F5', 'device.bz1.error.m53_f5', { helpPage: 'flame', img: FLAME_PICTURE }),
  alarm('M53 L1', 'device.bz1.error.m53_l1', {
    img: CLEAN_LENS,
    canBeIgnored: true,
    isNeedless: (info) => !(info as Bz1Info).remindsOfCleaning,
  }),
]

/** The alarm of the older air pump, by the numbers of what is wrong with it. */
export const pumpAlarm = (faults: readonly number[]): Alarm => ({
  ...alarm('M53 B1', 'device.bz1.error.m53_b1', { helpPage: '' }),
  code: faults.join(' '),
})

/** The machine names the states of its probe otherwise when it is asked. */
const PROBE_ALARMS: Readonly<Record<number, string | undefined>> = {
  0: 'M363 S0',
  2: 'M363 S3',
  3: 'M363 S2',
  4: 'M363 S4',
  5: 'M363 S5',
}
export const probeAlarm = (state: number | undefined): string | undefined => PROBE_ALARMS[state ?? NaN]
