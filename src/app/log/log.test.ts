/*
 * Checks the logging parts one by one: the line AppLogger puts together, the copy limitLogData
 * cuts down, and the repeats ErrorFile counts. Fake timers fix the clock and let the quiet minute
 * pass at once.
 */
import { expect, test, vi } from 'vitest'
import { AppLogger, LOG_LEVEL } from './app-logger'
import { ErrorFile } from './error-file'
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
  // Text is joined to this prefix, whereas an object stays an argument of its own behind it.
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
  // Objects lose no entries: k10, the eleventh, keeps its value and is also named under '...
  // more'.
  expect(limitLogData(Object.fromEntries(digits.map((digit) => [`k${digit}`, digit])))).toEqual(
    expect.objectContaining({ k10: 10, '... more': ['k10'] }),
  )
  const error = new Error('gone')
  expect(limitLogData([() => 1, error])).toEqual([{ message: 'gone', stack: error.stack }])
  expect(limitLogData(cycle)).toEqual({ name: 'x', self: '[circular]' })
})

test('an error is kept at once, and with its count when it repeats itself', () => {
  vi.useFakeTimers()
  const kept: any[] = []
  const { write } = new ErrorFile((record) => kept.push(record))
  const error = new Error('no answer')
  const moment = { message: 'no answer', stack: error.stack }
  // The first of the four is emitted at once; the other three only raise the count to 3.
  for (let i = 0; i < 4; i++) write(['the machine', error])
  write([error])
  expect(kept).toEqual([['the machine', moment], moment])
  vi.advanceTimersByTime(60_000)
  expect(kept.slice(2)).toEqual([{ repeats: 3, of: ['the machine', moment] }])
  // The timer has removed the key, so the same error counts as new: two records, one count and
  // this one make four.
  write(['the machine', error])
  expect(kept).toHaveLength(4)
  vi.useRealTimers()
})
