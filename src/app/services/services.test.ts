import { afterEach, expect, test } from 'vitest'
import { middleCenter, type Request } from '../bridge/broker'
import { hostGlobals } from '../bridge/platform'
import { DeApi } from './de-api'
import { LocationQuery } from './query'
import { mirrorStorage } from './storage-mirror'

let sent: Request[] = []
hostGlobals.appDataPath = '/root'

/** Answers every request at once; a list gives each its own answer. */
function answerWith(answer: unknown) {
  const answers = [answer].flat()
  sent = []
  middleCenter.delegate = {
    request(record) {
      sent.push(record)
      middleCenter.onResponse({ id: record.id, code: 0, data: answers.length > 1 ? answers.shift() : answers[0] })
    },
  }
}
answerWith(true)
afterEach(() => answerWith(true))

test.each<[call: () => unknown, method: string, params: unknown]>([
  [() => DeApi.wifi.getWifiList(), 'getWifiList', ''],
  [() => DeApi.font.getFontPaths(), 'getFontPaths', ['lmrfetch://lmrfile']],
  [() => DeApi.database.getAllSensorEventInfo(), 'getAllSensorEventInfo', {}],
  [() => DeApi.bluetooth.startConnect(100, 61, 1, 2), 'startConnect', [61, 1, 2]],
  [() => DeApi.bluetooth.sendCmdData(Uint8Array.of(240, 247)), 'sendCmdData', [[240, 247]]],
  [() => DeApi.webSocket.send('ws://m', Uint8Array.of(1, 2)), 'send', ['ws://m', [1, 2]]],
  [
    () => DeApi.openNative.correctPicture(1, 2, 'VR1', 424, 348),
    'correctPicture',
    [1, 2, 'VR1', 424, 348, [], '', '', 0],
  ],
  [
    () => DeApi.wasmKit.genGCode({ inputDir: 'task/x', outputFile: '/root/task/x/gcode.txt' }),
    'genGCode',
    ['/root/task/x', '/root/task/x/gcode.txt', 'genGCodeSync', 'manifest.json', 1, ''],
  ],
  [
    () => DeApi.wasmKit.qcmHandle('GCodeTimeEstimateSync', { paths: [{ attributeName: 'gcodePath', value: 'g' }] }),
    'estimatedTime',
    ['g', undefined, 0, '', 0],
  ],
  [
    () => DeApi.uploadGcodeNew({ url: 'http://m', path: 'g' }),
    'uploadGcode',
    ['http://m', '', '', 'g', false, 'text/plain'],
  ],
])('%s sends what the host expects', (call, method, params) => {
  void call()
  expect(sent).toMatchObject([{ method, params }])
})

test('only errors reach the log file, and nobody waits for them', () => {
  DeApi.logger.emit('tag', 'info', 'a')
  DeApi.logger.emit('tag', 'error', 'b')
  expect(sent.map(({ params }) => params)).toEqual([['tag', 'error', ['b']]])
})

test('every path grows, and the first failure is the answer', async () => {
  answerWith([{ code: 2 }, { code: 3 }])
  const kerfData = [
    { id: 'a', kerfDistance: 0.1 },
    { id: 'b', kerfDistance: -0.2 },
  ]
  await expect(DeApi.wasmKit.kerf({ kerfData, dstDir: 'task/' })).resolves.toEqual({ code: 2 })
  expect(sent.map(({ params }) => params)).toEqual([
    ['/root/task/a.svg', 0.1, '/root/task/a.svg'],
    ['/root/task/b.svg', -0.2, '/root/task/b.svg'],
  ])
})

test('a cable carries commands, answers and progress', async () => {
  answerWith([false, true])
  const port = await DeApi.serial.open({ path: '/dev/usb', baudRate: 230400 })
  await expect(DeApi.serial.open({ path: '/dev/usb', baudRate: 230400 })).rejects.toThrow('in use')
  const said: unknown[] = []
  port.onReceive((line) => said.push(line))
  port.setCallbacks({ onClose: () => said.push('closed') })
  const event = (eventName: string, data: object) =>
    middleCenter.processEvent({ service: 'qserial', eventName, data: { path: '/dev/usb', ...data } })

  const apis = port.apiParser([
    { name: 'info', type: 'get', cmd: ['M99', 'M100'], options: { dataTransform: (answers) => answers.join('+') } },
    { name: 'offset', type: 'set', cmd: 'M98' },
    { name: 'wifi', type: 'set', cmd: ({ name }) => `M2001 "${name}"` },
  ])
  answerWith(['V1', 'TK'])
  await expect(apis.info()).resolves.toBe('V1+TK')
  answerWith(true)
  await apis.offset('X1 Y2')
  await apis.wifi({ name: 'home' })
  expect(sent.map(({ params }) => params)).toEqual([
    ['/dev/usb', 'M98', 'X1 Y2'],
    ['/dev/usb', 'M2001 "home"', ''],
  ])

  middleCenter.delegate = {
    request({ id }) {
      event('uploadFile', { progress: 0.5 })
      middleCenter.onResponse({ id, code: 0, data: true })
    },
  }
  await port.uploadFile({ name: 'g', onProgress: (share) => said.push(share) })
  event('data', { data: 'ok:IDLE' })
  event('close', {})
  expect(said).toEqual([0.5, 'ok:IDLE', 'closed'])
  expect(port.hasOpen).toBe(false)
})

test('the address is read as it stands', () => {
  const query = new LocationQuery('?a=1&a=2&b&c=x%20y=z&=n')
  expect(query.paramMap()).toEqual({ a: ['1', '2'], b: [''], c: ['x%20y'] })
  expect(query.param(1)).toBe('')
  expect(query.hasParam('b')).toBe(true)
  expect(query.hasParam(0)).toBe(false)
})

test('a wiped storage is filled from the copy, and changes reach it', () => {
  const values = new Map<string, string>()
  const page = {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
  } as unknown as Storage
  const told: string[] = []
  const copy = { set: (key: string) => told.push(key), remove: (key: string) => told.push(`-${key}`), clear: () => {} }
  const mirrored = mirrorStorage(page, { stored: { unit: 'in' }, ...copy })
  expect(mirrored.getItem('unit')).toBe('in')
  expect(values.get('unit')).toBe('in')
  expect(mirrored.getItem('toString')).toBe(null)
  mirrored.setItem('a', '1')
  mirrored.removeItem('unit')
  expect(mirrored.getItem('unit')).toBe(null)
  expect(told).toEqual(['a', '-unit'])
})
