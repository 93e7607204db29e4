/*
 * Turns each row of a call table into a function that sends one request, or one for each element
 * when the row has a list. A text argument is added to the `cmd` parameter, while an object brings
 * further params, data and transforms. Single requests leave an AbortController under the row's
 * name in a map shared with `cancel`; list requests do not, so `cancel` cannot reach them.
 */
import { getDeviceBaseUrl, type ProtocolEntry, type ProtocolTransform, type QueryParams } from '@/common/protocol'
import { omit } from 'es-toolkit'
import { createHttpClient } from './client'

const DEFAULT_TIMEOUT = 3000

interface OlderCallOptions {
  url?: string
  params?: QueryParams
  data?: unknown
  transformResponse?: ProtocolTransform | ProtocolTransform[]
  onDownloadProgress?: (event: any) => void
  onUploadProgress?: (event: any) => void
  [member: string]: unknown
}

/** A text is the argument of the row's command. */
type OlderCall = (argument?: string | OlderCallOptions) => Promise<any>

const client = createHttpClient()

/**
 * The older form of the call table: commands travel in the query member `cmd`, and a call never rejects: it resolves
 * with an error object.
 */
export function apiParser(rows: readonly ProtocolEntry[], address: string) {
  const running = new Map<string, AbortController>()
  const calls: Record<string, OlderCall> = {}

  for (const row of rows) {
    calls[row.name] = async (argument) => {
      try {
        // The await matters: returning the bare promise would carry a rejection past the catch.
        return row.list?.length
          ? await sendList(row, address, argument)
          : await sendOne(row, address, argument, running)
      } catch (error) {
        // The cause keeps the original error, so a caller can still read its code, such as
        // ERR_CANCELED after a cancel.
        return new Error(String(error), { cause: error })
      }
    }
  }

  async function cancel(name: string) {
    running.get(name)?.abort()
    running.delete(name)
    return ''
  }
  // Coming after the spread, `cancel` wins over a row of the same name.
  return { ...calls, cancel } as Record<string, OlderCall> & { cancel: typeof cancel }
}

const toList = <T>(value: T | T[] | undefined): T[] =>
  value === undefined ? [] : Array.isArray(value) ? value : [value]

/** Transforms take the place of the client's own, so rows without any keep the parsed JSON. */
function responseTransforms(row: Partial<ProtocolEntry>, options: OlderCallOptions) {
  // The row's transforms run first, and those of the call receive their result.
  const transforms = [...toList(row.transformResponse), ...toList(options.transformResponse)]
  return transforms.length ? { transformResponse: transforms } : {}
}

async function sendOne(
  row: ProtocolEntry,
  address: string,
  argument: string | OlderCallOptions | undefined,
  running: Map<string, AbortController>,
) {
  const { name, url = '', type = 'get', port, timeout = DEFAULT_TIMEOUT, ...others } = row
  const options = typeof argument === 'object' ? argument : {}
  const params: QueryParams = { ...row.params }
  // Tests for the member, not its value, so an empty command takes the text alone: "M13" with
  // "S255" sends "M13 S255", while "" with "S255" sends "S255".
  if ('cmd' in params && typeof argument === 'string') params.cmd = params.cmd ? `${params.cmd} ${argument}` : argument

  const handle = new AbortController()
  // A second call of the same row replaces the handle of the first, so `cancel` then stops only
  // the newer one.
  running.set(name, handle)
  const response = await client.request({
    baseURL: getDeviceBaseUrl(address, port),
    url: url + (options.url ?? ''),
    method: type,
    timeout,
    data: options.data ?? (type.toLowerCase() === 'post' ? argument : undefined),
    onDownloadProgress: options.onDownloadProgress,
    onUploadProgress: options.onUploadProgress,
    signal: handle.signal,
    ...omit(others, ['list', 'params', 'transformResponse', 'transformResult', 'cmd']),
    ...responseTransforms(row, options),
    params: { ...params, ...options.params },
  })
  // An earlier call that ends late must not remove the handle of a newer one.
  if (running.get(name) === handle) running.delete(name)
  return response.data
}

async function sendList(row: ProtocolEntry, address: string, argument: string | OlderCallOptions | undefined) {
  const options = typeof argument === 'object' ? argument : {}
  // What remains of the row goes into each element's request last, and so wins over the element.
  // Address, port and params come from the element alone.
  const others = omit(row, [
    ...(['name', 'list', 'url', 'type', 'params', 'port', 'timeout', 'headers'] as const),
    ...(['transformRequest', 'transformResponse', 'transformResult', 'cmd'] as const),
  ])
  const results = await Promise.all(
    row.list!.map(async (element) => {
      const { url = '', type = 'get', port, timeout = DEFAULT_TIMEOUT, headers, transformRequest } = element
      const params: QueryParams = { ...element.params }
      // Unlike in a single request, an empty command stays empty here.
      if (params.cmd && typeof argument === 'string') params.cmd = `${params.cmd} ${argument}`
      try {
        const response = await client.request({
          baseURL: getDeviceBaseUrl(address, port),
          url,
          method: type,
          timeout,
          params,
          headers,
          transformRequest,
          ...responseTransforms(element, options),
          ...others,
        })
        return response.data
      } catch {
        // A failed element leaves undefined in its place, so results keep the order of the list.
        return undefined
      }
    }),
  )
  const transform = row.transformResponse
  // The row's transform gets the array of all results, after each element's own transforms have
  // run.
  return typeof transform === 'function' ? transform(results) : results
}
