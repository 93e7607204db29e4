import { expect, test, vi } from 'vitest'
import { decodeAccessoryFrame, frameSubDeviceCommand, stripReplyChars } from './accessory-frame'
import { mapDeviceStatus } from './device-status'
import { parseJSON, mapReviver, stringifyObject } from './map-json'
import { buildInstanceId } from './models'
import { clampNumber, toFixedNumber } from './numbers'
import { ProcessTimer } from './process-timer'
import { DebouncedUpdater } from './timing'
import { recoverNumber, getUnitConfig, transformNumber } from './units'
import { compareVersion, compareVersionPadded, parseVersion } from './versions'
import { viewOfEvent } from './view-events'

test('numbers round halves up and stay inside what a field can show', () => {
  expect(toFixedNumber(1.005, 2)).toBe(1.01)
  expect(toFixedNumber(2.5)).toBe(3)
  expect(toFixedNumber(-2.5)).toBe(-2)
  expect(toFixedNumber(1e-7, 3)).toBe(0)
  expect(toFixedNumber(1.5e21, 2)).toBe(1.5e21)
  expect(clampNumber(0.1, { fractionDigits: 1, min: 0.15 })).toBe(0.15)
  expect(clampNumber(9, { fractionDigits: 1, max: 0.3 })).toBe(0.3)
  expect(clampNumber(9, { fractionDigits: 1, max: 2.58 })).toBe(2.5)
  expect(clampNumber(-0.001, { fractionDigits: 1 })).toBe(0)
  const inches = getUnitConfig('in')!
  expect(transformNumber(25.4, inches)).toBe(1)
  expect(recoverNumber(2, inches)).toBeCloseTo(50.800000051816, 12)
})

test.each([
  ['40.31.008', '40.31.8', 0],
  ['1.2', '1.2.0', 0],
  ['1.10', '1.9', 1],
  ['1.9.9', '2', -1],
  ['', '1.0', 0],
  ['V2.0', '1.0', 0],
])('version %s against %s is %i', (a, b, result) => expect(compareVersion(a, b)).toBe(result))

test.each([
  ['V1.2', '1.2.0', false, 0],
  ['123', '1.2.4', false, -1],
  ['2.0.1-beta', '2.0.1', false, 0],
  ['1.2.3.1', '1.2.3', false, 1],
  ['1.2.3.1', '1.2.3', true, 0],
])('loose version %s against %s (shared parts only: %s) is %i', (a, b, onlyShared, result) =>
  expect(compareVersionPadded(a, b, { onlyShared })).toBe(result),
)

test('accessory frames carry a command, and damage is noticed', () => {
  const command = [1, 2, 3, 4, 5, ...new TextEncoder().encode('M99\n')]
  const frame = frameSubDeviceCommand(command)
  expect([...frame]).toEqual([0xf0, ...command, 0x58, 0xf7])
  expect(decodeAccessoryFrame(frame)).toEqual({ deviceId: 1, text: 'M99\n' })
  expect(decodeAccessoryFrame(frame.with(6, 0x4e))).toBeNull()
  expect(['M99 99', 'M99 V1.0', 'M999'].map((text) => stripReplyChars(text, 'M99'))).toEqual(['99', 'V1.0', ''])
})

test('firmware versions, instance ids, statuses and view names', () => {
  expect(parseVersion('40.208.12.3D28')).toEqual([40, 208, 12, 28])
  expect(parseVersion('V1.2.3.4.5')).toEqual([1, 2, 3, 5])
  expect(parseVersion('')).toBeUndefined()
  expect(buildInstanceId({ extId: 'X', snCode: 'S', power: [10, 20] })).toBe('X:S:10,20')
  expect(buildInstanceId({ extId: 'X', snCode: 'S', power: 0 })).toBe('X:S')
  expect(mapDeviceStatus('a', { a: 'IDLE' })).toBe('IDLE')
  expect(mapDeviceStatus('b', { a: 'IDLE' })).toBeUndefined()
  expect(mapDeviceStatus('b', {})).toBe('b')
  expect(viewOfEvent('LoginResult')).toBe('PROJECT_VIEW')
  expect(viewOfEvent('ShowTabContextMenu')).toBe('MAIN_PROCESS')
  expect(viewOfEvent('none')).toBe('')
})

test('maps survive JSON at any depth', () => {
  const value = { a: new Map([['x', new Map([['y', 1]])]]) }
  expect(JSON.parse(stringifyObject(value), mapReviver)).toEqual(value)
  expect(parseJSON('{', { defaultValue: 1 })).toBe(1)
  expect(parseJSON(undefined, { defaultValue: 2 })).toBe(2)
  expect(parseJSON('null')).toBe(null)
})

test('a paused timer goes on where it stood, whatever the clock did', () => {
  vi.useFakeTimers()
  const timer = new ProcessTimer()
  timer.startCountdown(10)
  vi.advanceTimersByTime(3000)
  timer.pause()
  vi.advanceTimersByTime(60_000)
  timer.startCountdown(99)
  vi.advanceTimersByTime(1000)
  timer.pause()
  expect(timer.timeUse).toBe(6000)
  vi.useRealTimers()
})

test('a value is handed on once it rests, and not while the last one is being handled', async () => {
  vi.useFakeTimers()
  const taken: number[] = []
  const updater = new DebouncedUpdater<number>(0, async (value) => {
    taken.push(value)
    await new Promise((resolve) => setTimeout(resolve, 1000))
  })
  updater.updateLater(1)
  updater.updateLater(2)
  await vi.advanceTimersByTimeAsync(300)
  await updater.update(3)
  expect(taken).toEqual([2])
  expect(updater.isRunning).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(updater.isRunning).toBe(false)
  vi.useRealTimers()
})
