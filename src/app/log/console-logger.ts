/*
 * Builds one console writer per level, each handing its arguments over as a single list, and
 * passes level switching and log opening to DeApi. A write that throws is reported through
 * console.error instead of reaching the caller.
 */
import { DeApi } from '../services/de-api'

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
