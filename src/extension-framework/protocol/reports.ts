import { isPlainObject } from 'es-toolkit'

/** Line that a machine sends by itself. */
export interface Report {
  readonly module: string
  readonly type: string
  /** A record where the machine has more to say than a word. */
  readonly info: string | Readonly<Record<string, unknown>>
  readonly level: string
  /** The name under which tables of faults know it. */
  readonly key: string
}

const textOf = (value: unknown) => (value == null || isPlainObject(value) ? '' : String(value))

/** Reads a report from a record, as lists of alarms hold them. */
export function reportOf(record: unknown): Report {
  const { module, type, info, level } = (isPlainObject(record) ? record : {}) as Record<string, unknown>
  const words = [module, type, info].map(textOf)
  return {
    module: words[0],
    type: words[1],
    level: textOf(level),
    key: words.join('.'),
    info: isPlainObject(info) ? info : words[2],
  }
}

/**
 * Reads a report from a line; one that is no JSON has no words. Machines that only show that they live send empty ones.
 */
export function readReport(line: string): Report | undefined {
  if (!line.trim()) return undefined
  try {
    return reportOf(JSON.parse(line))
  } catch {
    return reportOf(undefined)
  }
}
