import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sleep } from '@/common/timing'
import { sameGatewayIps, WifiScan, type FoundAddress } from './wifi-scan'

let answer: (machine: { ip: string; version?: string }) => void
const native = {
  ip: vi.fn(async (): Promise<string | string[]> => '192.168.1.20'),
  list: vi.fn(async () => undefined),
  dispose: vi.fn(),
  on: (_name: 'receiver', listener: typeof answer) => {
    answer = listener
  },
  off: () => undefined,
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the search begins with the addresses that routers give out first', () => {
  const one = sameGatewayIps(['192.168.1.20'])
  expect(one.length).toBe(253)
  expect(one[0]).toBe('192.168.1.101')
  expect(one[153]).toBe('192.168.1.254')
  expect(one[154]).toBe('192.168.1.1')
  expect(one.at(-1)).toBe('192.168.1.100')
  expect(sameGatewayIps(['192.168.1.20', '10.0.0.1', '192.168.1.20'])).toHaveLength(506)
  expect(sameGatewayIps(['192.168.1.20'], ['192.168.1.7'])).not.toContain('192.168.1.7')
})

test('fifty addresses are asked at once, and a machine that answers twice is reported once', async () => {
  let running = 0
  let most = 0
  const probe = vi.fn(async (ip: string): Promise<FoundAddress | null> => {
    most = Math.max(most, ++running)
    await sleep(3000)
    running--
    return ip.endsWith('.7') ? { ip, version: '40.31.1' } : null
  })
  const found: FoundAddress[] = []
  const search = new WifiScan(native, probe).run((machine) => found.push(machine))
  await vi.advanceTimersByTimeAsync(100)
  answer({ ip: '192.168.1.7', version: '40.31.1' })
  answer({ ip: '201.234.3.1', version: '40.31.1' })
  // An older machine only knocks.
  answer({ ip: '192.168.9.7' })
  expect(found.map(({ ip }) => ip)).toEqual(['192.168.1.7'])
  await vi.advanceTimersByTimeAsync(20_000)
  await search
  expect(most).toBe(50)
  expect(probe).toHaveBeenCalledTimes(254)
  expect(found.map(({ ip }) => ip)).toEqual(['192.168.1.7', '192.168.9.7'])
})

test('a new search ends the one before, whose probes are told to stop', async () => {
  const signals: AbortSignal[] = []
  const probe = async (ip: string, signal: AbortSignal) => {
    signals.push(signal)
    await sleep(3000)
    return { ip, version: '1.31' }
  }
  const scan = new WifiScan(native, probe)
  const found = vi.fn()
  const first = scan.run(found)
  await vi.advanceTimersByTimeAsync(100)
  const second = scan.run(() => undefined)
  expect(signals.every(({ aborted }) => aborted)).toBe(true)
  await vi.advanceTimersByTimeAsync(3000)
  await first
  expect(found).not.toHaveBeenCalled()
  scan.stop()
  const asked = signals.length
  await vi.advanceTimersByTimeAsync(3000)
  await second
  expect(signals).toHaveLength(asked)
})
