import type { DeviceExt } from '../core/device-ext'
import {
  createCheckWithExecute,
  runChecks,
  runChecksWithCallbacks,
  type CheckOverrides,
  type CheckTable,
} from './runners'

const RUNNERS = { throw: runChecks, callbacks: runChecksWithCallbacks, pair: createCheckWithExecute }

export interface GuardOptions {
  table: CheckTable
  /** May depend on the moment, for example on the mode. */
  names: string[] | ((ext: DeviceExt) => string[])
  overrides?: CheckOverrides
  /** How the outcome reaches the caller. */
  result?: keyof typeof RUNNERS
}

/**
 * Puts checks in front of a method of one class. The class gets a method of its own that calls the one it had or
 * inherited: what a model guards stays unguarded for all others.
 */
export function guard<T extends object>(
  type: { prototype: T },
  method: keyof T & string,
  { table, names, overrides, result = 'throw' }: GuardOptions,
): void {
  const action = type.prototype[method] as (...args: any[]) => any
  const run = RUNNERS[result] as (...args: any[]) => any
  Object.defineProperty(type.prototype, method, {
    configurable: true,
    writable: true,
    value(this: any, ...args: unknown[]) {
      const wanted = typeof names === 'function' ? names(this.ext ?? this) : names
      return run.call(this, wanted, table, overrides, action, ...args)
    },
  })
}
