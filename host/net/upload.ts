import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { openRequest, readText, responseOf, type MachineAddressOf } from './outgoing'

/** A text, or a file: all of it, or its bytes from `start` to before `end`. */
export type Piece = string | { file: string; start?: number; end?: number }

interface FormField {
  name: string
  /** Present for a file part. */
  fileName?: string
  type?: string
  pieces: Piece[]
}

export interface UploadOptions {
  machineAddress: MachineAddressOf
  signal: AbortSignal
  method?: string
  headers?: OutgoingHttpHeaders
  onProgress?(part: number): void
}

interface Answer {
  status: number
  headers: IncomingHttpHeaders
  text: string
}

const isAccepted = ({ status }: Answer) => status >= 200 && status <= 299

/** Posts texts and files one after the other as one body of known length, and answers the server's text. */
export async function uploadPieces(address: string, pieces: Piece[], options: UploadOptions): Promise<string> {
  const answer = await sendPieces(address, pieces, options)
  if (!isAccepted(answer)) throw new Error(`The server answered ${answer.status}: ${answer.text.slice(0, 200)}`)
  return answer.text
}

/** Sends to a storage. What it says of a refusal goes no further: it may repeat the key. */
export async function uploadToStorage(address: string, pieces: Piece[], options: UploadOptions): Promise<Answer> {
  const answer = await sendPieces(address, pieces, options)
  if (!isAccepted(answer)) throw new Error(`upload error status ${answer.status}`)
  return answer
}

async function sizeOf(piece: Piece) {
  if (typeof piece === 'string') return Buffer.byteLength(piece)
  return (piece.end ?? (await stat(piece.file)).size) - (piece.start ?? 0)
}

async function sendPieces(address: string, pieces: Piece[], options: UploadOptions): Promise<Answer> {
  const sizes = await Promise.all(pieces.map(sizeOf))
  const size = sizes.reduce((sum, each) => sum + each, 0)
  const url = new URL(address)
  // A plain end still delivers what the system has taken for sending, and that may be a whole job. The request's own
  // listener, which ends it so, comes after this one. Encrypted connections can't be reset.
  const reset = () => request.socket?.resetAndDestroy()
  if (url.protocol === 'http:') options.signal.addEventListener('abort', reset, { once: true })
  const request = openRequest(
    url,
    {
      method: options.method ?? 'POST',
      signal: options.signal,
      headers: { ...options.headers, 'content-length': size },
    },
    options.machineAddress,
  )
  const response = responseOf(request)
  let sent = 0
  const body = pipeline(async function* () {
    for await (const chunk of contentOf(pieces)) {
      yield chunk
      sent += chunk.length
      options.onProgress?.(sent / size)
    }
  }, request)
  // A server may refuse before it has read all: its answer counts, not the broken pipe.
  body.catch(() => undefined)
  const answer = await response
  return { status: answer.statusCode ?? 0, headers: answer.headers, text: await readText(answer) }
}

async function* contentOf(pieces: Piece[]) {
  for (const piece of pieces) {
    if (typeof piece !== 'string') yield* readPart(piece)
    else if (piece) yield Buffer.from(piece)
  }
}

function readPart({ file, start, end = Infinity }: Exclude<Piece, string>): AsyncIterable<Buffer> {
  return createReadStream(file, { start, end: end - 1 })
}

/** The same fields as one multipart form. */
export function asForm(fields: FormField[]): { pieces: Piece[]; headers: OutgoingHttpHeaders } {
  const boundary = `----lathmere${randomBytes(12).toString('hex')}`
  const quoted = (text: string) => text.replace(/["\r\n]/g, encodeURIComponent)
  const pieces = fields.flatMap(({ name, fileName, type, pieces }) => {
    const file = fileName === undefined ? '' : `; filename="${quoted(fileName)}"`
    const kind = type ? `Content-Type: ${type}\r\n` : ''
    const head = `--${boundary}\r\nContent-Disposition: form-data; name="${quoted(name)}"${file}\r\n${kind}\r\n`
    return [head, ...pieces, '\r\n']
  })
  return {
    pieces: [...pieces, `--${boundary}--\r\n`],
    headers: { 'content-type': `multipart/form-data; boundary=${boundary}` },
  }
}
