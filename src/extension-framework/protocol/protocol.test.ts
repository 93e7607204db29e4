import { expect, test, vi } from 'vitest'
import { apiParserNext } from '@/app/http/api-parser'
import { connectionOf, type MachineLink } from '@/device/links/machine-link'
import { readReport } from './reports'
import { ABOUT_MACHINE, ABOUT_WORK, isOn, mergeAnswers, readSettings, SYSTEM_CALLS } from './rows'

/** Answers at the machine's addresses; the others fail. */
const answers: Record<string, unknown> = {
  '/device/machineInfo': {
    code: 0,
    data: {
      deviceName: 'Bench',
      sn: 'SN1',
      laserPower: [2, 10],
      ip: { 'wlan0-ip': '10.0.0.2' },
      firmware: { package_version: '', master_h3_laserservice: '40.1' },
    },
  },
  '/device/workingInfo': { code: 0, data: { timeModeWorking: '5400', numOfflineWorking: 2, numOnlineWorking: 3 } },
  '/peripheral/gap': { code: 0, data: { state: 'on' } },
  '/peripheral/drawer': { code: 1 },
  '/config/get': { code: 0, data: { beepEnable: true } },
  '/device/runningStatus': {
    code: 0,
    data: { curMode: { mode: 'Work', subMode: 'working' }, curAlarmInfo: { alarm: [{ module: 'GAP', type: 'OPEN' }] } },
  },
  '/net/get_ap_list': [
    { ssid: 'A', level: -70 },
    { ssid: 'B', level: -40 },
    { ssid: 'A', level: -30 },
  ],
  '/upgrade_version': { code: 4 },
}
const asked = vi.hoisted(() => [] as Record<string, any>[])
vi.mock('@/app/http/client', () => ({
  createHttpClient: () => undefined,
  httpClient: {
    async request(request: Record<string, any>) {
      asked.push(request)
      if (!(request.url in answers)) throw new Error('no answer')
      return { data: answers[request.url] }
    },
  },
}))

const line = { kind: 'WIFI', apisOf: (table) => apiParserNext(table, '10.0.0.2') } as Partial<MachineLink>
const noCallbacks = { setMsgCallback: () => undefined, setDisconnectCallback: () => undefined }
const link = connectionOf({ ...line, ...noCallbacks } as MachineLink)

test('what larger machines are asked alike', async () => {
  const list = [
    ABOUT_MACHINE,
    ABOUT_WORK,
    isOn('gap', 'isOpen'),
    isOn('silent', 'isUnknown'),
    isOn('drawer', 'isRefused'),
  ]
  const calls = link.calls({ ...SYSTEM_CALLS, about: { list, read: mergeAnswers } })
  expect(await calls.about()).toEqual({
    name: 'Bench',
    snCode: 'SN1',
    version: '40.1',
    ip: '10.0.0.2',
    power: [10, 2],
    workTime: 1.5,
    workTimes: 5,
    standByTime: 0,
    isOpen: true,
  })
  expect(await calls.getConfigs({ data: { kv: ['beepEnable'] } })).toEqual({ beepEnable: true })
  expect(asked.at(-1)).toMatchObject({
    method: 'post',
    baseURL: 'http://10.0.0.2:8080',
    data: { alias: 'config', type: 'user', kv: ['beepEnable'] },
  })
  const status = { mode: 'Work', subMode: 'working', alarms: [expect.objectContaining({ key: 'GAP.OPEN.' })] }
  expect(await calls.runningStatus()).toEqual(status)
  expect(await calls.listNetworks()).toEqual(['A', 'B'])
  await expect(calls.announceFirmware({ params: { machine_type: 'ZZ' } })).rejects.toEqual({ code: 4 })
  expect(asked.at(-1)).toMatchObject({
    baseURL: 'http://10.0.0.2:8087',
    params: { force_upgrade: '1', machine_type: 'ZZ' },
  })
})

test('a machine at work that is silent about its settings is not asked for each of them besides', async () => {
  const getConfigs = vi.fn().mockRejectedValue(new Error('timeout of 60000ms exceeded'))
  await expect(readSettings({ getConfigs }, ['beepEnable', 'flameAlarm'])).rejects.toThrow('timeout')
  expect(getConfigs).toHaveBeenCalledOnce()
})

test('reports are read whatever they hold', () => {
  const nothing = { module: '', type: '', info: '', level: '', key: '..' }
  const cases: [line: string, report: object | undefined][] = [
    ['', undefined],
    ['\n', undefined],
    ['M9039 A3', nothing],
    ['null', nothing],
    ['{"module":"FIRMWARE","type":"NOT_MATCHED"}', { type: 'NOT_MATCHED', info: '', key: 'FIRMWARE.NOT_MATCHED.' }],
    [
      '{"module":"BUTTON","type":"PRESS","info":5,"level":"fatal"}',
      { info: '5', level: 'fatal', key: 'BUTTON.PRESS.5' },
    ],
    ['{"module":"S","type":"MODE","info":{"taskId":"T1"}}', { info: { taskId: 'T1' }, key: 'S.MODE.' }],
  ]
  for (const [line, report] of cases)
    if (report) expect(readReport(line), line).toMatchObject(report)
    else expect(readReport(line), line).toBeUndefined()
})
