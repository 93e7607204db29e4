import type { HostContext, LogLevel } from './bridge/service'

const NAME = String.raw`((?:pass(?:word|wd)?|pwd|token|secret|authorization|cookie)\\*["']?\s*[:=]\s*)`
/** Within a text that holds JSON itself, quotes follow one backslash or more, and the last one as many as the first. */
const QUOTED = String.raw`(\\*["']).*?(?<!\\)\2`
/** Without quotes nobody knows where a password ends: at the next name, or not before the end of the line. */
const BARE = String.raw`[^&}\n]+?(?=[&}\n]|$|,\s*\\*["']?[\w-]+\\*["']?\s*[:=])`
const SECRET = new RegExp(`${NAME}(?:${QUOTED}|${BARE})`, 'gi')
const BEARER = /\b(bearer\s+)[\w.~+/=-]+/gi

/** Passwords and tokens never reach the log, whoever writes it. */
export const withoutSecrets = (text: string) =>
  text.replace(SECRET, (_, name: string, quote = '') => `${name}${quote}***${quote}`).replace(BEARER, '$1***')

export function createLog(write: (line: string, level: LogLevel) => void): HostContext['log'] {
  return (level, ...parts) => {
    const text = parts.map((part) => (typeof part === 'string' ? part : JSON.stringify(part))).join(' ')
    write(`${new Date().toISOString()} ${level} ${withoutSecrets(text)}`, level)
  }
}
