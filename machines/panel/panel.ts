/*
 * Turns a source of state and actions into a small web server: a request is looked up by method
 * and path, its handler gives a reply, and a failure on the way becomes a 400 with its message.
 */
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http'
import type { Action } from './controls'
import page from './panel.html?raw'

interface PanelSource {
  /** All that the page shows. */
  state(): object
  /**
   * May throw to refuse an action; the message then reaches the sender.
   */
  act(action: Action): void
  /** Further requests that it answers, by method and path. */
  routes?: Record<string, (request: IncomingMessage, query: URLSearchParams) => Promise<PanelReply> | PanelReply>
}

interface PanelReply {
  type: string
  body: string | Uint8Array
}

export const json = (value: unknown): PanelReply => ({ type: 'application/json', body: JSON.stringify(value) })

/** The page of a simulated thing: what it shows, its buttons, and the same for tests. */
export function createPanel({ state, act, routes = {} }: PanelSource): RequestListener {
  // The common routes come last, so a further route can't replace them.
  const all: typeof routes = {
    ...routes,
    'GET /': () => ({ type: 'text/html; charset=utf-8', body: page }),
    'GET /state': () => json(state()),
    async 'POST /control'(request) {
      act(JSON.parse(await readBody(request)))
      // The state is read after the action, so the reply already shows its effect.
      return json(state())
    },
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    // A request carries just a path, and URL needs a base to read it; the host is not used.
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const route = `${request.method} ${pathname}`
    if (!Object.hasOwn(all, route)) return response.writeHead(404).end()
    const { type, body } = await all[route](request, searchParams)
    response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-store' }).end(body)
  }

  return (request, response) => {
    answer(request, response).catch((error) => response.writeHead(400).end(String(error?.message ?? error)))
  }
}

export async function readBody(request: IncomingMessage) {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  // Decoded only when whole, since a character of several bytes may be split between two chunks.
  return Buffer.concat(parts).toString()
}
