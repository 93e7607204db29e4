import type { DeviceExt } from '../core/device-ext'

export interface CheckEntry {
  /** Blocks the action when it answers exactly true; may also throw. */
  check(ext: DeviceExt, args: unknown[]): unknown
  /** Tells the user why. */
  handler(ext: DeviceExt): void
}

export type CheckTable = Record<string, CheckEntry>
export type CheckOverrides = Record<string, Partial<CheckEntry>>

/** The object whose method is guarded: an extension, or something that belongs to one. */
export type Guarded = DeviceExt | { ext: DeviceExt }

type Method = (...args: any[]) => any

export interface CheckRefusal {
  /** -1 refused by a check, -2 a check failed. */
  code: -1 | -2
  message: string
  key?: string
}

const extensionOf = (receiver: Guarded): DeviceExt => ('ext' in receiver ? receiver.ext : receiver)

/** The named entries in their order, with one action's own changes laid over them. */
export function selectChecks(names: string[], table: CheckTable, overrides: CheckOverrides = {}): CheckTable {
  const selected: CheckTable = {}
  for (const name of names)
    if (table[name] || overrides[name]) selected[name] = { ...table[name], ...overrides[name] } as CheckEntry
  return selected
}

/** Runs one check after the other. Answers whether all passed, and the name of the one that did not. */
export async function runCheckSequence(
  ext: DeviceExt,
  checks: CheckTable,
  args: unknown[],
): Promise<[passed: boolean, name: string]> {
  for (const [name, { check, handler }] of Object.entries(checks)) {
    ext.logInfo(`开始检测 ${name}`)
    try {
      if ((await check(ext, args)) !== true) continue
      handler(ext)
    } catch (error) {
      ext.logInfo(`检测 ${name} 出错`, error)
      throw new Error('check failed', { cause: error })
    }
    ext.logInfo(`检测 ${name} 失败`)
    return [false, name]
  }
  return [true, '']
}

const refusal = (name: string): CheckRefusal => ({ code: -1, message: `${name}检测失败`, key: name })

/** Runs the action behind its checks; a refusal rejects with a record that has a code. */
export async function runChecks(
  this: Guarded,
  names: string[],
  table: CheckTable,
  overrides: CheckOverrides | undefined,
  action: Method,
  ...args: unknown[]
): Promise<any> {
  const ext = extensionOf(this)
  const outcome = await runCheckSequence(ext, selectChecks(names, table, overrides), args).catch((error) => {
    ext.logError('check failed', error)
    return null
  })
  if (!outcome) throw { code: -2, message: '检测异常' } satisfies CheckRefusal
  const [passed, name] = outcome
  if (!passed) throw refusal(name)
  if (typeof args[1] === 'function') args[1]()
  return action.apply(this, args)
}

type PassCallback = (run: () => any) => unknown

/** Leaves it to the caller when the action runs; without a callback it runs at once. */
export async function runChecksWithCallbacks(
  this: Guarded,
  names: string[],
  table: CheckTable,
  overrides: CheckOverrides | undefined,
  action: Method,
  onPass?: PassCallback,
  onRefuse?: (name: string) => void,
  ...args: unknown[]
): Promise<any> {
  const [passed, name] = await runCheckSequence(extensionOf(this), selectChecks(names, table, overrides), args)
  if (!passed) {
    onRefuse?.(name)
    return refusal(name)
  }
  const run = () => action.apply(this, args)
  if (!onPass) return run()
  await onPass(run)
}

/** Answers ["", result], or [false, name of the check]. */
export async function createCheckWithExecute(
  this: Guarded,
  names: string[],
  table: CheckTable,
  overrides: CheckOverrides | undefined,
  action: Method,
  ...args: unknown[]
): Promise<['', unknown] | [false, string]> {
  const [passed, name] = await runCheckSequence(extensionOf(this), selectChecks(names, table, overrides), [])
  return passed ? ['', await action.apply(this, args)] : [false, name]
}
