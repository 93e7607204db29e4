import { closeSync, openSync, rmSync, writeSync } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { readParts, TooLarge } from './multipart'

const LARGEST_TEXT = 16 * 1024 ** 2
const LARGEST_JOB = 1024 ** 3

/** Answers a request; what it throws becomes a refusal. */
export type Answer = (request: IncomingMessage, response: ServerResponse) => unknown

export function httpHandler(answer: Answer) {
  return async (request: IncomingMessage, response: ServerResponse) => {
    if (request.method === 'OPTIONS') return sendAnswer(response, 204, '')
    try {
      await answer(request, response)
    } catch (error) {
      const status = error instanceof TooLarge ? 413 : 400
      if (!response.headersSent) sendAnswer(response, status, String((error as Error)?.message ?? error))
      request.destroy()
    }
  }
}

/** A page that reaches the machine without a host between needs the permission of each reply. */
export function sendAnswer(response: ServerResponse, status: number, body: object | string) {
  const isText = typeof body === 'string'
  response.writeHead(status, {
    'Content-Type': isText ? 'text/plain' : 'application/json',
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Allow-Headers': '*',
    'Access-Control-Allow-Methods': '*',
  })
  response.end(isText ? body : JSON.stringify(body))
}

/** The whole body, or what lies in the parts of a form. */
export async function readBytes(request: IncomingMessage, limit = LARGEST_TEXT) {
  const parts: Buffer[] = []
  await readParts(request, (bytes) => parts.push(bytes), limit)
  return Buffer.concat(parts)
}

export const readText = async (request: IncomingMessage) => (await readBytes(request)).toString()

let files = 0

/** Keeps what is sent in a file of its own and answers the path; one that breaks off or is empty leaves nothing. */
export async function receiveFile(request: IncomingMessage, folder: string) {
  const path = join(folder, `${++files}.gcode`)
  const file = openSync(path, 'w')
  let size = 0
  try {
    await readParts(
      request,
      (bytes) => {
        size += writeSync(file, bytes)
      },
      LARGEST_JOB,
    )
    if (!size) throw new Error('the file is empty')
    return path
  } catch (error) {
    rmSync(path)
    throw error
  } finally {
    closeSync(file)
  }
}
