/*
 * Makes the list of HW3 faults from those of the HW2 series and its own for air pump, smoke fan
 * and power board. Many details share one message, which `all` spreads over them before `faultsOf`
 * takes them with their prefix.
 */
import type { Alarm } from '@lathmere/framework'
import { fault, FAULTS as HW2_FAULTS, faultsOf } from '../hw2-series/alarms'

/**
 * `all('m', ['A', 'B'])` gives `{ A: 'm', B: 'm' }`.
 */
const all = (msg: string, details: readonly string[]) => Object.fromEntries(details.map((info) => [info, msg]))

/** The faults of the electronics that drive the air pump, spelt as the machine sends them. */
const PUMP = [
  'TMEP_HIGH',
  'SHORT_CIRCUIT',
  'VOLTAGE_HIGH',
  'VOLTAGE_LOW',
  'FIRST_PEAK_CUR_PROTECT',
  'SECOND_PEAK_CUR_PROTECT',
  'PHASE_LACK',
  'SPEED_OVER',
  'STALLED',
  'NTC_SHORT_CIRCUIT',
  'CUR_SAMPLING_ERR',
  'UPPER_MOS_ERR',
  'LOWER_MOS_ERR',
  'CUR_OVER',
  'STOP_UNEXPECTED',
]

/**
 * The inherited alarms are copied without `isCounted`, which leaves the HW2 list itself untouched.
 */
export const FAULTS: readonly Alarm[] = [
  ...HW2_FAULTS.map(({ isCounted: _, ...alarm }) => alarm),
  fault('AIRPUMP.ELEMENT_NOT_FOUND.', 'device.error.qx31_2'),
  ...faultsOf('AIRPUMP.ELEMENT_ABNORMAL', {
    ...all('device.error.qx31_2', PUMP),
    CUR_LOW: 'device.hw3.error.qx31_2_2',
    CUR_HIGH: 'device.hw3.error.qx31_2_4',
  }),
  ...faultsOf(
    'SMOKING_FAN.CUR_ABNORMAL',
    all('device.hw3.error.qx_x_58', ['NOT_FOUND', 'HIGH', 'LOW', 'ABNORMAL', 'NOT_MATCH']),
  ),
  ...faultsOf(
    'POWER_ON_BOARD.FIND_EXCEPTION',
    all('device.hw3.error.qx_x_59', ['24VOUT_PT1', '24VOUT_PT2', '5VOUT_PT2', '5VOUT_FTL']),
  ),
]
