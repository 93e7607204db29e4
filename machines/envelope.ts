import type { IncomingMessage } from 'node:http'
import { httpHandler, send } from './http'

/** Answers the data of a reply, or whether the machine has taken what came; bytes go out as they are. */
export type Route = (request: IncomingMessage, query: URLSearchParams) => unknown

/** An answer for which the machine has a number of its own. */
export class Refusal {
  constructor(
    readonly code: number,
    readonly message: string,
  ) {}
}

/** The larger machines put what they answer into an envelope. */
function inEnvelope(data: unknown): object {
  if (data === false) return { code: 1, message: 'refused' }
  if (data instanceof Refusal) return { ...data }
  return { code: 0, data: data === true ? {} : (data ?? {}) }
}

/** Others say it bare. */
export const bare = (data: unknown): object | string =>
  typeof data === 'string' ? data : typeof data === 'object' && data ? data : { result: data === false ? 'fail' : 'ok' }

/** Answers requests by method and path. */
export const answerRoutes = (routes: Record<string, Route>, pack: (data: unknown) => object | string = inEnvelope) =>
  httpHandler(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const route = `${request.method} ${pathname}`
    if (!Object.hasOwn(routes, route)) return send(response, 404, 'invalid request')
    const data = await routes[route](request, searchParams)
    if (data instanceof Uint8Array) return response.writeHead(200).end(data)
    send(response, 200, pack(data))
  })
