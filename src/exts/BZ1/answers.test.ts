import { expect, test } from 'vitest'
import { ABOUT, readInfo } from './answers'

const ANSWERS: Record<string, string> = {
  M2003: `{M100:'Bench',M310:'SN1',M222:'S3',M99:'40.32.013.1',M1199:'40.206.001.3422.01',M2099:'40.32.013.3',M97:'S1',
    M13:'A40',M116:'X1 Y20 B0',M321:'S0',M345:'S1',M27:'X5 Y6 Z7 U0',M54:'T2',M1098:['','V1','V2','','','']}`,
  M2002: '"10.0.0.2"',
  M318: 'N1',
  M340: 'A2',
  M15: 'A1',
  M366: 'X420 Y20',
  M1109: 'A0 B21 C1 D23 E50',
  M345: 'S0',
  M99: '1.2.3',
  M1099: 'T9',
  M1113: 'X20.5 Y-26',
  M25: 'X0 Y1 Z0 T0 B2',
  M21: 'S0',
  M7: 'N1 D30',
  M810: '"NULL"',
  M2008: 'A12 B34 C56',
  M9009: 'S3412.5',
  M9077: 'N0',
}

const KNOWN = {
  name: 'Bench',
  snCode: 'SN1',
  power: 20,
  version: '40.32.013.1',
  packages: [
    { contentId: 'lmr-tk5-0x20', contentVersion: '40.32.013.1' },
    { contentId: 'lmr-tk5-0x21', contentVersion: '40.32.001.2122.00' },
    { contentId: 'lmr-tk5-0x22', contentVersion: '40.32.013.3' },
  ],
  state: 3,
  gMode: 1,
  fillLight: 40,
  place: { x: 5, y: 6 },
  sdCard: true,
  usbKey: true,
  hasRiseUp: 2,
  fireExtinguishingBox: true,
  airPump: true,
  airPumpV2: false,
  ip: '10.0.0.2',
  moveStop: true,
  flameAlarm: 2,
  hasAirAssist: true,
  probeRest: { x: 420, y: 20 },
  crossWay: { bottom: { x: 0, y: 21 }, top: { x: 1, y: 23 }, depth: 50 },
  airAssistCloseDelay: 9,
  probe: { x: 20.5, y: -26 },
  coverIsClose: true,
  floor: 2,
  beeperEnable: false,
  smokingFan: true,
  purifierTimeout: 30,
  taskId: '',
  workTime: 12,
  workTimes: 34,
  standByTime: 56,
  airflow: 87.5,
}

test.each([
  ['in their order', ABOUT],
  ['in another order', ABOUT.toReversed()],
])('a machine is known by its answers to all questions, %s', (_name, questions) => {
  const answers = questions.map(([line]) => ANSWERS[line])
  expect(readInfo(answers, questions)).toEqual(KNOWN)
})

test('who answers nothing leaves what was known', () => {
  expect(readInfo(ABOUT.map(() => ''))).toEqual({})
})

test('a newer air pump that tells no flow blows with all of it', () => {
  for (const answer of ['S0', 'S3900', 'N1'])
    expect(readInfo([answer], [ABOUT.find(([line]) => line === 'M9009')!])).toEqual({ airflow: 100 })
})
