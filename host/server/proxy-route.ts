import type { IncomingHttpHeaders } from 'node:http'
import { pipeline } from 'node:stream/promises'
import type { HostContext } from '../bridge/service'
import { openRequest, responseOf } from '../net/outgoing'
import { HttpError, INERT, sendJson, type Handler } from './http'

const OWN_VALUES = ['req_target_url', 'req_time_out', 'req_method']
/** Headers that concern only this connection, or would carry the page's identity to a stranger. */
const KEPT_HERE =
  /^(host|connection|keep-alive|transfer-encoding|upgrade|te|trailer|cookie|origin|referer|sec-.*|proxy-.*)$/i
/** The browser takes an answer for the host's own: any other header could wipe the page's data or lead it elsewhere. */
const HANDED_BACK = /^(content-(type|length|encoding|range)|accept-ranges|etag|last-modified|cache-control|date|x-.+)$/i
/** A timer would fire at once beyond it. */
const LONGEST_TIMEOUT = 2 ** 31 - 1

/** Sends a request of the page on to a machine or a cloud service, which would not answer a browser directly. */
export function proxyRoute({ machineAddress }: HostContext): Handler {
  return async (request, response) => {
    const { target, path, timeout, method } = readTarget(request.url!)
    const outgoing = openRequest(
      target,
      {
        path,
        method: method ?? request.method,
        headers: pickHeaders(request.headers, (name) => !KEPT_HERE.test(name)),
      },
      machineAddress,
    )
    const hasTimeout = timeout > 0 && timeout <= LONGEST_TIMEOUT
    const timer = hasTimeout ? setTimeout(() => outgoing.destroy(new Error('timeout')), timeout) : undefined
    response.on('close', () => outgoing.destroy())
    try {
      const answer = responseOf(outgoing)
      request.pipe(outgoing)
      const incoming = await answer
      const headers = pickHeaders(incoming.headers, (name) => HANDED_BACK.test(name))
      response.writeHead(incoming.statusCode ?? 502, { ...headers, ...INERT })
      await pipeline(incoming, response)
    } catch (error) {
      if (response.headersSent) {
        response.destroy()
        return
      }
      const { message } = error as Error
      // The header tells the page that nobody answered, apart from an answer with the same status.
      response.setHeader('x-proxy-failure', message === 'timeout' ? 'timeout' : 'network')
      sendJson(response, { message }, message === 'timeout' ? 504 : 502)
    } finally {
      clearTimeout(timer)
    }
  }
}

function readTarget(url: string) {
  const pairs = url.slice(url.indexOf('?') + 1).split('&')
  const isOwn = (pair: string) => OWN_VALUES.includes(pair.split('=')[0])
  const own = new URLSearchParams(pairs.filter(isOwn).join('&'))
  const target = URL.parse(own.get('req_target_url') ?? '')
  if (!target || !/^https?:$/.test(target.protocol))
    throw new HttpError(400, 'Only http and https addresses are reached')
  // All other values belong to the target, letter by letter.
  const search = [target.search.slice(1), ...pairs.filter((pair) => !isOwn(pair))].filter(Boolean).join('&')
  const path = target.pathname + (search && '?' + search)
  // A browser sends no body with GET, some machines want one: the page then posts and names the real method.
  const method = own.get('req_method')?.toUpperCase()
  return { target, path, timeout: Number(own.get('req_time_out') ?? 3000) || 0, method }
}

const pickHeaders = (headers: IncomingHttpHeaders, isWanted: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => isWanted(name)))
