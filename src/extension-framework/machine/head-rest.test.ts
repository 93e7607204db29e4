import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { awaitRest } from './head-rest'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const wavering = [
  { x: 10.2, y: 5 },
  { x: 10.3, y: 5 },
]
const lifted = [
  { x: 3, z: 20 },
  { x: 3, z: 10 },
  { x: 0, z: 0 },
  { x: 0, z: 0 },
]

test.each([
  ['wavers in its readings', wavering],
  ['is lifted before it drives', lifted],
])('a head that %s is at rest where it was read last', async (_name, readings) => {
  const left: object[] = [...readings]
  const resting = awaitRest(async () => left.shift()!)
  await vi.runAllTimersAsync()
  expect(await resting).toEqual(readings.at(-1))
})

test('nobody waits for ever for a head that never rests', async () => {
  let x = 0
  const resting = awaitRest(async () => ({ x: x++ }))
  await vi.advanceTimersByTimeAsync(31_000)
  expect(await resting).toBeUndefined()
})
