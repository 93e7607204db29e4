/*
 * Lists the faults that can be set off at a machine, each under the key that is reported and with
 * the text that people read. A key reads module.type.info: HwMachine.fail splits it at its dots
 * and reports the three parts, so a dot at the end stands before an empty info. The panel offers
 * these tables among its troubles. One model takes the common table alone, and the other spreads
 * the later table over it, where a repeated key would take the later text.
 */
import { details, type Faults, motors } from '../faults'

/**
 * HwMachine.fail compares a whole key with this one, so its closing dot counts. Split at the dots
 * it gives FIRE_RECOGNITION, FIND_EXCEPTION and an empty info. A match adds a line to the fire
 * records, and pauses a running job if the fault is not fatal.
 */
export const FIRE = 'FIRE_RECOGNITION.FIND_EXCEPTION.'

/**
 * Both models offer these, so an entry added here appears on the panel of each. Parts beyond the
 * third are dropped when a key is split, so an info must hold no dot itself:
 * CONTROLLER.TMP_HIGH.MASTER gives the info MASTER.
 */
export const COMMON_FAULTS: Faults = {
  [FIRE]: 'Flame seen',
  'FIRMWARE.NOT_MATCHED.': 'Firmware does not match',
  ...details('BOARDS.ELEMENT_NOT_FOUND', {
    '': 'A board is missing',
    motion_gd450: 'Motion board is missing',
    ui_gd330: 'Button board is missing',
    wcb_gd330: 'Water board is missing',
  }),
  'CONTROLLER.TMP_HIGH.': 'Controller too hot',
  'CONTROLLER.TMP_HIGH.MASTER': 'Main board too hot',
  'WATER_TMP.ELEMENT_NOT_FOUND.': 'Water sensor is missing',
  'WATER_TMP.TMP_HIGH.': 'Water too hot',
  'WATER_TMP.TMP_LOW.': 'Water too cold',
  'WATER_LINE.VALUE_LOW.': 'Too little water',
  'WATER_FLOW.VALUE_LOW.': 'Water does not flow',
  'WATER_PUMP.CUR_HIGH.': 'Water pump draws too much',
  ...motors('MOTOR_DRIVER.ELEMENT_ABNORMAL', {
    135: 'X motor fault',
    136: 'Y motor fault',
    137: 'Z motor fault',
    138: 'U motor fault',
  }),
  'MOTOR_LIMIT.ELEMENT_NOT_FOUND.': 'A limit switch is missing',
  ...motors('MOTOR_LIMIT.OPERATION_FAILED', {
    140: 'X switch not reached',
    141: 'Y switch not reached',
    142: 'Z switch not reached',
    143: 'U switch not reached',
    148: 'X switch stuck',
    149: 'Y switch stuck',
    150: 'Z switch stuck',
    151: 'U switch stuck',
  }),
  'SMOKING_FAN.CUR_LOW.': 'Smoke fan draws too little',
  'SMOKING_FAN.CUR_HIGH.': 'Smoke fan draws too much',
  'CAMERA.ELEMENT_NOT_FOUND.': 'Camera is missing',
  'CAMERA.OPERATION_FAILED.': 'Camera fault',
  'ELECTRONICLOCK.OPERATION_FAILED.NOT OPEN': 'Lid lock does not open',
  'ELECTRONICLOCK.OPERATION_FAILED.NOT CLOSE': 'Lid lock does not close',
  'AIRPUMP.CUR_ABNORMAL.': 'Air pump fault',
  'GYRO_SENSOR.MACHINE_TILTED.': 'Machine tilted',
  'SHORT_CIRCUIT_PROTECT.GND_SHORT_CIRCUTE.': 'Short circuit',
}

/** Faults that only newer machines report. */
export const LATER_FAULTS: Faults = {
  'AIRPUMP.ELEMENT_NOT_FOUND.': 'Air pump is missing',
  // Spelt as the machine sends it.
  ...details('AIRPUMP.ELEMENT_ABNORMAL', {
    CUR_LOW: 'Air pump draws too little',
    TMEP_HIGH: 'Air pump too hot',
    CUR_HIGH: 'Air pump draws too much',
    SHORT_CIRCUIT: 'Air pump: short circuit',
    VOLTAGE_HIGH: 'Air pump: voltage too high',
    VOLTAGE_LOW: 'Air pump: voltage too low',
    FIRST_PEAK_CUR_PROTECT: 'Air pump: first peak',
    SECOND_PEAK_CUR_PROTECT: 'Air pump: second peak',
    PHASE_LACK: 'Air pump: a phase is missing',
    SPEED_OVER: 'Air pump too fast',
    STALLED: 'Air pump stands still',
    NTC_SHORT_CIRCUIT: 'Air pump: heat sensor fault',
    CUR_SAMPLING_ERR: 'Air pump: current not measured',
    UPPER_MOS_ERR: 'Air pump: upper switch fault',
    LOWER_MOS_ERR: 'Air pump: lower switch fault',
    CUR_OVER: 'Air pump: current over its limit',
    STOP_UNEXPECTED: 'Air pump stopped by itself',
  }),
  ...details('SMOKING_FAN.CUR_ABNORMAL', {
    NOT_FOUND: 'Smoke fan is missing',
    HIGH: 'Smoke fan: current high',
    LOW: 'Smoke fan: current low',
    ABNORMAL: 'Smoke fan fault',
    NOT_MATCH: 'Another smoke fan',
  }),
  ...details('POWER_ON_BOARD.FIND_EXCEPTION', {
    '24VOUT_PT1': 'Supply: 24 V, first output',
    '24VOUT_PT2': 'Supply: 24 V, second output',
    '5VOUT_PT2': 'Supply: 5 V, second output',
    '5VOUT_FTL': 'Supply: 5 V, light',
  }),
  'FIREBOX_V1_5..AUTO_EXTINGUISH': 'Extinguisher went off',
  'FIREBOX_V1_5..MANUAL_EXTINGUISH': 'Extinguisher was pressed',
  'BOARDS.CONNNECT.ext_firebox_esp32V1_5': 'Extinguisher plugged in',
}
