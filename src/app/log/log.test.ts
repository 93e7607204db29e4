import { expect, test, vi } from 'vitest'
import { AppLogger, LOG_LEVEL } from './app-logger'
import { limitLogData } from './limit-log-data'

test('a line names its time, module and level, and quiet levels write nothing', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const info = vi.spyOn(console, 'info').mockImplementation(() => undefined)
  vi.useFakeTimers({ now: new Date(2030, 0, 1, 9, 0, 5) })
  const logger = new AppLogger({ module: 'Files', logLevel: LOG_LEVEL.WARN })
  logger.info('quiet')
  logger.warn('text', 1)
  logger.warn({ a: 1 })
  expect(info).not.toHaveBeenCalled()
  const line = '[09:00:05] [LMR-APP] [Files] [WARN]: '
  expect(warn.mock.calls).toEqual([
    [`${line}text`, 1],
    [line, { a: 1 }],
  ])
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('big records are cut for the log file', () => {
  const digits = Array.from({ length: 11 }, (_, i) => i)
  const cycle: Record<string, unknown> = { name: 'x', run: () => 1 }
  cycle.self = cycle
  expect(limitLogData(digits)).toEqual([...digits.slice(0, 10), '... 1 more data.'])
  expect(limitLogData(Object.fromEntries(digits.map((digit) => [`k${digit}`, digit])))).toEqual(
    expect.objectContaining({ k10: 10, '... more': ['k10'] }),
  )
  expect(limitLogData([() => 1, new Error('gone')])).toEqual([{}])
  expect(limitLogData(cycle)).toEqual({ name: 'x', self: '[circular]' })
})
