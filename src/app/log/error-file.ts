import { limitLogData } from './limit-log-data'

/** Milliseconds in which the same error is written once. */
const QUIET_TIME = 60_000

/** Writes errors to the host's log file, which keeps each one at once: what repeats itself comes with its count. */
export class ErrorFile {
  private readonly repeats = new Map<string, number>()

  constructor(private readonly emit: (record: unknown) => void) {}

  write = (args: unknown[]): void => {
    const record = recordOf(args)
    const key = JSON.stringify(record)
    const repeats = this.repeats.get(key)
    if (repeats !== undefined) return void this.repeats.set(key, repeats + 1)
    this.emit(record)
    this.repeats.set(key, 0)
    setTimeout(() => this.writeRepeats(key, record), QUIET_TIME)
  }

  private writeRepeats(key: string, record: unknown): void {
    const count = this.repeats.get(key)
    this.repeats.delete(key)
    if (count) this.emit({ repeats: count, of: record })
  }
}

function recordOf(args: unknown[]): unknown {
  const [first] = args
  if (typeof first === 'string') return limitLogData(args)
  const { message, reason, stack } = (first ?? {}) as { message?: unknown; reason?: unknown; stack?: unknown }
  return { message, reason: limitLogData(reason), stack: limitLogData(stack) }
}
