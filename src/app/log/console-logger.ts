import { DeApi } from '../services/de-api'
import { limitLogData } from './limit-log-data'

const LEVELS = ['log', 'info', 'error', 'warn', 'debug'] as const
type Level = (typeof LEVELS)[number]
type Write = (...args: unknown[]) => void

const levelFunctions = (write: (level: Level, args: unknown[]) => void): Record<Level, Write> =>
  Object.fromEntries(LEVELS.map((level) => [level, (...args: unknown[]) => write(level, args)])) as Record<Level, Write>

/** Writes each call's arguments as one list. */
export const consoleLogger = {
  ...levelFunctions((level, args) => {
    try {
      console[level](args)
    } catch (error) {
      console.error(['=> write error', error, level, args])
    }
  }),
  switchLevel: (level: string) => DeApi.logger.switchLevel(level),
  openLog: () => DeApi.logger.openLog(),
}

/** Writes to the host's log file as well; that keeps errors only. */
export const forwardingLogger = levelFunctions((level, args) => {
  console[level](...args)
  DeApi.logger.emit('lmr-www', level, recordOf(level, args))
})

function recordOf(level: Level, args: unknown[]): unknown {
  const [first] = args
  if (level !== 'error' || typeof first === 'string') return limitLogData(args)
  const { message, reason, stack } = (first ?? {}) as { message?: unknown; reason?: unknown; stack?: unknown }
  return { message, reason, stack: limitLogData(stack) }
}
