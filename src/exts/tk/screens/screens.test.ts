import { effectScope, reactive, ref, shallowReactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cleanName, useDeviceSettings } from './use-device-settings'
import { useJogPanel } from './use-jog-panel'
import { useZeroPointGate } from './use-zero-point-gate'

let calls: unknown[][]
let scope: ReturnType<typeof effectScope>
let obstacle: string
const info = reactive<Record<string, any>>({})

function createExt(more: object = {}) {
  const note =
    (name: string) =>
    async (...args: unknown[]) =>
      void calls.push([name, ...args])
  const told = (key: string) => void calls.push([key])
  return {
    apis: new Proxy({}, { get: (_, name: string) => note(name) }),
    connected: true,
    isWifiConnect: true,
    settingParams: { distance: 20, moveSpeed: 50, lightPower: 3 },
    convertParams: (value: string, code: string) => code + value,
    updateDeviceInfo: (fields: object) => Object.assign(info, fields),
    updateUsedDevice: (fields: object) => Object.assign(info, fields),
    message: { info: told, error: told },
    showMessage: ({ contentI18nKey }: any) => told(contentI18nKey),
    logInfo: () => undefined,
    logError: () => undefined,
    isDeviceIdle: async (pass: () => unknown, refuse: (check: string) => void) =>
      obstacle ? refuse(obstacle) : void (await pass()),
    movingLaserHead: ({ direction }: any) => {
      calls.push(['move', direction])
      return new Promise<void>((resolve) => setTimeout(resolve, 1000))
    },
    deviceErrorManager: { isShowDeviceErrorModal: ref(false) },
    processing: { device: reactive({ currentStatus: 'IDLE' }) },
    ...more,
  } as any
}

beforeEach(() => {
  vi.useFakeTimers()
  calls = []
  obstacle = ''
  scope = effectScope()
  Object.assign(info, { name: 'Old', gMode: 0, redCrossOffsetX: 0, redCrossOffsetY: 0, hotspotMode: 0 })
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('a burst of offsets is one command, and one that is refused is taken back', async () => {
  const { offset, changeOffset } = scope.run(() => useDeviceSettings({ ext: createExt(), info }))!
  changeOffset('x', 1)
  changeOffset('x', 1.5)
  changeOffset('y', -2)
  await vi.advanceTimersByTimeAsync(600)
  expect(calls).toEqual([['setRedCrossOffset', 'M98X1.5 Y-2']])
  obstacle = 'isWorking'
  changeOffset('x', 5)
  await vi.advanceTimersByTimeAsync(600)
  expect([calls.length, offset.x]).toEqual([1, 1.5])
})

test('an offset outlives the answer to another setting', async () => {
  const props = shallowReactive({ ext: createExt(), info })
  const { changeOffset } = scope.run(() => useDeviceSettings(props))!
  changeOffset('x', 1)
  props.info = reactive({ ...info, moveStop: 1 })
  await vi.advanceTimersByTimeAsync(600)
  expect(calls).toEqual([['setRedCrossOffset', 'M98X1 Y0']])
})

test('a machine gets a name that it can keep, or keeps its own', async () => {
  expect(cleanName('My 😀 engraver in the cellar')).toBe('My  engraver in')
  const modifyDeviceName = vi.fn((answer: (isConfirmed: boolean) => void) => answer(false))
  const { rename } = scope.run(() => useDeviceSettings({ ext: createExt(), info, modifyDeviceName }))!
  await rename(' 😀 ')
  expect([info.name, calls]).toEqual(['Old', [['device.setting.name_is_empty']]])
  info.hotspotMode = 2
  await rename('New')
  expect([info.name, calls.length]).toEqual(['Old', 1])
  info.hotspotMode = 0
  await rename('New')
  expect([info.name, calls[1]]).toEqual(['New', ['setDeviceName', { params: { name: 'New' } }]])
})

test('the head takes one order after the other', async () => {
  const panel = scope.run(() => useJogPanel({ ext: createExt(), info }, () => undefined))!
  void panel.move('top')
  void panel.move('left')
  await vi.advanceTimersByTimeAsync(1400)
  void panel.move('left')
  expect(panel.canMove.value).toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  obstacle = 'isWorking'
  await panel.move('left')
  expect([calls, panel.canMove.value]).toEqual([[['move', 'top']], true])
})

test('a job from the origin goes on when the head is there and the user agrees', async () => {
  const goOn = vi.fn()
  const ext = createExt({ isAbsoluteLocation: true, lacksKey: true })
  const { prompt, press, confirm } = scope.run(() => useZeroPointGate({ ext }, goOn))!
  await press()
  expect(calls).toEqual([['device.process.no_key_lock']])
  ext.lacksKey = false
  void press()
  expect(prompt).toEqual({ isOpen: true, hasArrived: false })
  ext.deviceErrorManager.isShowDeviceErrorModal.value = true
  await vi.advanceTimersByTimeAsync(1000)
  expect([prompt.isOpen, goOn.mock.calls.length]).toEqual([false, 0])
  void press()
  await vi.advanceTimersByTimeAsync(1000)
  expect(prompt).toEqual({ isOpen: true, hasArrived: true })
  confirm()
  expect([prompt.isOpen, goOn.mock.calls.length]).toEqual([false, 1])
})
