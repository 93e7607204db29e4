import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { INERT } from './http'
import { mimeType } from './mime'

/** Built files carry a hash of their content in the name, so a browser may keep them for good. */
const HASHED = /-[\w-]{8}\.\w+$/

export async function fileStat(path: string) {
  const found = await stat(path).catch(() => null)
  return found?.isFile() ? found : null
}

/** Streams a file, or the part of it that was asked for. Only the page's own, the built ones, may run as pages. */
export async function sendFile(request: IncomingMessage, response: ServerResponse, path: string, isBuilt = false) {
  const found = await fileStat(path)
  if (!found) return false
  const tag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}"`
  response.setHeader('content-type', mimeType(path))
  response.setHeader('cache-control', isBuilt && HASHED.test(path) ? 'max-age=31536000, immutable' : 'no-cache')
  response.setHeader('etag', tag)
  if (!isBuilt) for (const [name, value] of Object.entries(INERT)) response.setHeader(name, value)
  if (request.headers['if-none-match'] === tag) {
    response.writeHead(304).end()
    return true
  }
  const range = readRange(request.headers.range, found.size)
  if (range) response.setHeader('content-range', `bytes ${range.start}-${range.end}/${found.size}`)
  response.writeHead(range ? 206 : 200, { 'content-length': range ? range.end - range.start + 1 : found.size })
  if (request.method === 'HEAD' || !found.size) response.end()
  else await pipeline(createReadStream(path, range ?? {}), response)
  return true
}

function readRange(header: string | undefined, size: number) {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!from && !to) return null
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end ? { start, end } : null
}
