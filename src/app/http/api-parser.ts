/*
 * Builds one async function for each row and works out its base address once, when the table is
 * built. A call describes itself for the method "info", fans out over the row's list, or sends a
 * single request. The last two go to `runCommand` if the row has a `cmd` and a runner was given,
 * and otherwise to `apiRequest`.
 */
import { getDeviceBaseUrl, type CommandRunner, type ProtocolCall, type ProtocolEntry } from '@/common/protocol'
import { omit } from 'es-toolkit'
import { apiRequest } from './api-request'

/** Turns a machine's call table into functions bound to its address. Command rows go to `runCommand`. */
export function apiParserNext(
  rows: readonly ProtocolEntry[],
  address: string,
  runCommand?: CommandRunner,
): Record<string, ProtocolCall> {
  return Object.fromEntries(rows.map((row) => [row.name, createCall(row, address, runCommand)]))
}

function createCall(row: ProtocolEntry, address: string, runCommand?: CommandRunner): ProtocolCall {
  const { list, port, transformResult, cmd } = row
  // `transformResult` is kept apart because with a list it must see the array of results, not each
  // answer.
  const settings = omit(row, ['name', 'list', 'port', 'transformResult', 'cmd'])
  const baseURL = getDeviceBaseUrl(address, port)

  return async (options, errorsAsValue) => {
    if (options?.method === 'info') return { baseUrl: baseURL, ...settings }
    // An empty list falls through to the single request.
    if (list?.length) {
      const results = await Promise.all(
        list.map((element) => {
          // Later spreads win, so an element may replace the row's url, params or even base
          // address; its params replace the row's as a whole.
          const merged = { baseURL, ...settings, ...element }
          // One silent accessory must not hide what the others answered.
          return cmd && runCommand
            ? runCommand(cmd, options, merged)
            : apiRequest(merged, options, errorsAsValue ?? true)
        }),
      )
      return typeof transformResult === 'function' ? transformResult(results) : results
    }
    if (cmd && runCommand) return runCommand(cmd, options, settings)
    return apiRequest({ baseURL, transformResult, ...settings }, options, errorsAsValue)
  }
}
