/*
 * Runs the device settings, the jog panel and the start gate against a simulated machine in fake
 * time. Commands, toasts and tips all land in one list, so a single comparison checks what was
 * sent, what the user was told and in which order. Each test gets its own machine and effect
 * scope. The composables have to be created inside that scope, because stopping it is what ends
 * their watchers and pending timers.
 */
import { effectScope, nextTick } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMachine, type Job, type Link } from '@lathmere/framework'
import { createTestApp } from '@/extension-framework/machine/test-app'
import { model } from '../../TK3'
import type { Tk, TkDriver, TkInfo } from '../info'
import { useDeviceSettings } from './use-device-settings'
import { useJogPanel } from './use-jog-panel'
import { useZeroPointGate } from './use-zero-point-gate'

// Vitest hoists this above the imports. That works because the factory reads calls only when a tip
// is shown, and by then beforeEach has set it.
vi.mock('./show-tip', () => ({ showTip: (_machine: unknown, key: string) => void calls.push([key]) }))

let calls: unknown[][]
let scope: ReturnType<typeof effectScope>
let isIdle: boolean
let machine: Tk

/** It notes what it is asked for. */
const driver = {
  // Reads the variable at each question, so a test can make the machine busy halfway through.
  isIdle: async () => isIdle,
  // A move lasts 1000 ms of fake time. With the panel's 500 ms of settling, the head is busy for
  // 1500 ms.
  move({ direction }: { direction: string }) {
    calls.push(['move', direction])
    return new Promise<void>((resolve) => setTimeout(resolve, 1000))
  },
  set: async (command: string, value: string) => void calls.push([command, value]),
} as Partial<TkDriver> as TkDriver

beforeEach(async () => {
  vi.useFakeTimers()
  calls = []
  isIdle = true
  scope = effectScope()
  const { app } = createTestApp({ showToast: (key: string) => calls.push([key]) })
  machine = createMachine({ ...model, connect: () => driver, on: {} }, app)
  const told: Partial<TkInfo> = { name: 'Old', isUsbKeyLock: true }
  await machine.connect({ closed: new AbortController().signal, onLine() {} } as Partial<Link> as Link, told)
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

// 600 ms is more than the delay of 500, so the three changes go out as one command with the last
// value of each axis. The later 5 is refused, and the slider falls back to the 1.5 that the
// machine took over before.
test('a burst of offsets is one command, and one that is refused is taken back', async () => {
  const { offset, changeOffset } = scope.run(() => useDeviceSettings(machine))!
  changeOffset('x', 1)
  changeOffset('x', 1.5)
  changeOffset('y', -2)
  await vi.advanceTimersByTimeAsync(600)
  expect(calls).toEqual([['M98', 'X1.5 Y-2']])
  isIdle = false
  changeOffset('x', 5)
  await vi.advanceTimersByTimeAsync(600)
  expect(calls.slice(1)).toEqual([['device.process.device_is_working']])
  expect(offset.x).toBe(1.5)
})

// The update of another field arrives while the offset still waits for its timer. It must neither
// reset the slider nor stop the command.
test('an offset outlives the answer to another setting', async () => {
  const { changeOffset } = scope.run(() => useDeviceSettings(machine))!
  changeOffset('x', 1)
  machine.update({ moveStop: 1 })
  await vi.advanceTimersByTimeAsync(600)
  expect(calls).toEqual([['M98', 'X1 Y0']])
})

// The second order is dropped at once, and so is the third at 1400 ms, since the head is busy
// until 1500. At 1600 the panel is free again, and now the machine itself refuses. The refusal
// must not leave the panel locked.
test('the head takes one order after the other', async () => {
  const panel = scope.run(() => useJogPanel({ machine }))!
  void panel.move('top')
  void panel.move('left')
  await vi.advanceTimersByTimeAsync(1400)
  void panel.move('left')
  expect(panel.canMove.value).toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  isIdle = false
  await panel.move('left')
  expect(calls).toEqual([['move', 'top'], ['device.process.device_is_working']])
  expect(panel.canMove.value).toBe(true)
})

test('for a job that is repeated the head moves as its own values say, not those of the open page', () => {
  const page = (processStartPoint: string) => ({ mode: 'LASER_PLANE', form: { processStartPoint } })
  const canMove = (open: string, repeated: string) => {
    Object.assign(machine.app.editor, { page: page(open) })
    const repeatedJob = page(repeated) as Partial<Job> as Job
    return scope.run(() => useJogPanel({ machine, repeatedJob }))!.canMove.value
  }
  expect([canMove('relative', 'absolute'), canMove('absolute', 'relative')]).toEqual([false, true])
})

test('the light has the power that a head is connected with while the panel is open', async () => {
  const { values } = scope.run(() => useJogPanel({ machine }))!
  expect(values.lightPower).toBe(3)
  machine.update({ lightPower: 5 })
  // The panel copies the power in a watcher, which runs only after the current tick.
  await nextTick()
  expect(values.lightPower).toBe(5)
})

test('a job from the origin goes on when the head is there and the user agrees', async () => {
  const goOn = vi.fn()
  machine.update({ isUsbKeyLock: false })
  const { prompt, press, confirm } = scope.run(() =>
    useZeroPointGate({ machine, form: { processStartPoint: 'absolute' } }, goOn),
  )!
  await press()
  expect(calls).toEqual([['device.process.no_key_lock']])
  machine.update({ isUsbKeyLock: true })
  void press()
  expect(prompt).toEqual({ isOpen: true, hasArrived: false })
  // The alarm comes during the move. The prompt closes, and the later arrival of the head must not
  // open it again or start the job.
  machine.alarms.isShown.value = true
  await vi.advanceTimersByTimeAsync(1000)
  expect(prompt.isOpen).toBe(false)
  expect(goOn.mock.calls.length).toBe(0)
  void press()
  await vi.advanceTimersByTimeAsync(1000)
  expect(prompt).toEqual({ isOpen: true, hasArrived: true })
  confirm()
  expect(prompt.isOpen).toBe(false)
  expect(goOn.mock.calls.length).toBe(1)
})
