import type { HostContext, LogLevel } from './bridge/service'

const SECRET = /((?:pass(?:word|wd)?|pwd|token|secret|authorization|cookie)["']?\s*[:=]\s*["']?)[^\s"',}&]+/gi

/** Passwords and tokens never reach the log, whoever writes it. */
export const withoutSecrets = (text: string) => text.replace(SECRET, '$1***')

export function createLog(write: (line: string, level: LogLevel) => void): HostContext['log'] {
  return (level, ...parts) => {
    const text = parts.map((part) => (typeof part === 'string' ? part : JSON.stringify(part))).join(' ')
    write(`${new Date().toISOString()} ${level} ${withoutSecrets(text)}`, level)
  }
}
