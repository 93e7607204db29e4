/*
 * Writes console lines tagged with time, prefix, module and level, and drops those below a
 * logger's threshold. The level methods all pass through `write`, which also hands the arguments
 * of errors to the function set by `keepErrorsWith`; until one is set, nothing is kept. Loading
 * the module creates a shared logger and puts it on `hostGlobals`.
 */
import { hostGlobals } from '../bridge/platform'

/**
 * The numbers are compared with the threshold and also index OUTPUT, so both must keep the same
 * order. NONE lies above every level that can be written.
 */
export const LOG_LEVEL = { DEBUG: 0, INFO: 1, WARN: 2, ERROR: 3, NONE: 4 } as const
export type LogLevelName = keyof typeof LOG_LEVEL

const OUTPUT = ['debug', 'info', 'warn', 'error'] as const

export interface AppLoggerOptions {
  prefix: string
  module: string
  /** Calls below this level write nothing. */
  logLevel: number
}

/**
 * One function serves all loggers, whenever they were made.
 */
let keepError: (args: unknown[]) => void = () => undefined

/** Sets where errors are kept; whoever starts the application calls this. */
export function keepErrorsWith(keep: (args: unknown[]) => void): void {
  keepError = keep
}

/** Writes tagged lines to the console, and hands errors on to be kept. */
export class AppLogger {
  readonly options: AppLoggerOptions

  constructor(options: Partial<AppLoggerOptions> = {}) {
    this.options = { prefix: 'LMR-APP', module: '', logLevel: LOG_LEVEL.DEBUG, ...options }
  }

  debug(...args: unknown[]): void {
    this.write('DEBUG', args)
  }

  log(...args: unknown[]): void {
    this.write('INFO', args)
  }

  info(...args: unknown[]): void {
    this.write('INFO', args)
  }

  warn(...args: unknown[]): void {
    this.write('WARN', args)
  }

  error(...args: unknown[]): void {
    this.write('ERROR', args)
  }

  saveLog(tag: string, text: string): void {
    console.log(`[saveLog] [${tag}] ===> ${text}`)
  }

  /** The threshold stays: it is chosen when the application starts. */
  switchLevel(level: unknown): void {
    console.log('[switchLevel] ===> ', level)
  }

  openLog(): void {
    console.log('[openLog]')
  }

  private write(level: Exclude<LogLevelName, 'NONE'>, args: unknown[]): void {
    const { prefix, module, logLevel } = this.options
    // Returning here skips the keeping too: with a threshold of 4, an error (3) is neither written
    // nor kept.
    if (LOG_LEVEL[level] < logLevel) return
    const time = new Date().toTimeString().slice(0, 8)
    const line = `[${time}] [${prefix}]${module && ` [${module}]`} [${level}]: `
    const output = OUTPUT[LOG_LEVEL[level]]
    // The console reads placeholders such as %s only in its first argument, so a leading text is
    // joined to the tag instead of following it.
    if (typeof args[0] === 'string') console[output](line + args[0], ...args.slice(1))
    else console[output](line, ...args)
    if (level === 'ERROR') keepError(args)
  }
}

function storedLevel(): number {
  const name = globalThis.localStorage?.getItem('logLevel')
  // Names must match exactly: "WARN" gives 2, while "warn" or an inherited name such as "toString"
  // falls back to DEBUG.
  return name && Object.hasOwn(LOG_LEVEL, name) ? LOG_LEVEL[name as LogLevelName] : LOG_LEVEL.DEBUG
}

export const appLogger = new AppLogger({ logLevel: storedLevel() })

hostGlobals.appLogger = appLogger
