import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { HostSettings } from './bridge/service'

export function openSettings(file: string): HostSettings {
  const values = read(file)
  return {
    get: (key, fallback) => (Object.hasOwn(values, key) ? (values[key] as typeof fallback) : fallback),
    set(key, value) {
      values[key] = value
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file + '.part', JSON.stringify(values, null, 2))
      renameSync(file + '.part', file)
    },
  }
}

function read(file: string): Record<string, unknown> {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {}
  }
}
