import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { HostContext, HostSettings } from './bridge/service'
import { isOpenElsewhere } from './files/replace-file'

export function openSettings(file: string, log: HostContext['log']): HostSettings {
  let values = readSettings(file, log)
  return {
    get: (key, fallback) => (Object.hasOwn(values, key) ? (values[key] as typeof fallback) : fallback),
    set(key, value) {
      // What was changed by hand meanwhile stays.
      values = { ...readSettings(file, log), [key]: value }
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file + '.part', JSON.stringify(values, null, 2))
      renameAtOnce(file + '.part', file)
    },
  }
}

/** Callers don't wait for their settings, so a file that is open elsewhere gets only a moment to be closed. */
function renameAtOnce(from: string, to: string) {
  for (let triesLeft = 3; ; triesLeft--) {
    try {
      renameSync(from, to)
      return
    } catch (error) {
      if (!triesLeft || !isOpenElsewhere(error)) throw error
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20)
  }
}

/** Older editors on Windows begin a text with it. */
const MARK = /^\uFEFF/

/** People change this file by hand: one with a slip in it is set aside, never written over. */
function readSettings(file: string, log: HostContext['log']): Record<string, unknown> {
  if (!existsSync(file)) return {}
  try {
    const values = JSON.parse(readFileSync(file, 'utf8').replace(MARK, ''))
    if (typeof values !== 'object' || !values || Array.isArray(values)) throw new Error('It holds no settings')
    return values
  } catch (error) {
    renameSync(file, file + '.bad')
    log('error', `${file} cannot be read and is ${file}.bad now:`, (error as Error).message)
    return {}
  }
}
