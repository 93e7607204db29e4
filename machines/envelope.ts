import type { IncomingMessage } from 'node:http'
import { httpHandler, send } from './http'

/** Answers the data of a reply, or whether the machine has taken what came; bytes go out as they are. */
export type Route = (request: IncomingMessage, query: URLSearchParams) => unknown

/** Answers requests by method and path in the envelope of the larger machines. */
export const answerRoutes = (routes: Record<string, Route>) =>
  httpHandler(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const route = `${request.method} ${pathname}`
    if (!Object.hasOwn(routes, route)) return send(response, 404, 'invalid request')
    const data = await routes[route](request, searchParams)
    if (data instanceof Uint8Array) return response.writeHead(200).end(data)
    if (data === false) return send(response, 200, { code: 1, message: 'refused' })
    send(response, 200, { code: 0, data: data === true ? {} : (data ?? {}) })
  })
