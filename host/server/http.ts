import type { IncomingMessage, ServerResponse } from 'node:http'

export type Handler = (request: IncomingMessage, response: ServerResponse) => void | Promise<void>

/** A failure with the status that tells the caller what went wrong. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

/** Goes with all that others have written: opened in a tab it neither runs nor reaches the application. */
export const INERT = { 'x-content-type-options': 'nosniff', 'content-security-policy': 'sandbox' }

export function sendJson(response: ServerResponse, value: unknown, status = 200) {
  const body = Buffer.from(JSON.stringify(value))
  response.writeHead(status, {
    'content-type': 'application/json; charset=utf-8',
    'content-length': body.length,
    'cache-control': 'no-store',
  })
  response.end(body)
}
