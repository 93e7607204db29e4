import type { IncomingMessage, ServerResponse } from 'node:http'
import type { StoredUser } from './records'

/** Code by which the application learns that its token is no longer valid. */
const TOKEN_EXPIRED = 20101

/** An answer that the service gives on purpose. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

export interface Call {
  /** Values of the placeholders in the path. */
  path: string[]
  query: URLSearchParams
  body: any
  user: StoredUser | null
  request: IncomingMessage
  response: ServerResponse
}

/** Answers the data of the common envelope. */
type Handler = (call: Call) => unknown

/** Handles calls that belong to a signed-in user. */
export const asUser =
  (handler: (call: Call & { user: StoredUser }) => unknown): Handler =>
  (call) => {
    if (!call.user) throw new Refusal(TOKEN_EXPIRED, 'The sign-in is no longer valid')
    return handler(call as Call & { user: StoredUser })
  }

/** "GET /v1/file/*": a star stands for one part of the path, two for all the rest. */
export type Routes = Record<string, Handler>

export function findRoute(routes: Routes, method: string, pathname: string) {
  for (const [route, handler] of Object.entries(routes)) {
    const [wanted, pattern] = route.split(' ')
    if (wanted !== method) continue
    const found = new RegExp(`^${pattern.replace(/\*\*?/g, (star) => (star === '*' ? '([^/]+)' : '(.+)'))}$`).exec(
      pathname,
    )
    if (found) return { handler, path: found.slice(1).map(decodeURIComponent) }
  }
  return null
}
