import { randomBytes } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { OutgoingHttpHeaders } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { openRequest, readText, responseOf, type MachineAddressOf } from './outgoing'

export type Piece = string | { file: string }

export interface FormField {
  name: string
  /** Present for a file part. */
  fileName?: string
  type?: string
  pieces: Piece[]
}

export interface UploadOptions {
  machineAddress: MachineAddressOf
  signal: AbortSignal
  headers?: OutgoingHttpHeaders
  onProgress(part: number): void
}

/** Posts texts and files one after the other as one body of known length, and answers the server's text. */
export async function upload(address: string, pieces: Piece[], options: UploadOptions): Promise<string> {
  const sizes = await Promise.all(
    pieces.map(async (piece) => (typeof piece === 'string' ? Buffer.byteLength(piece) : (await stat(piece.file)).size)),
  )
  const size = sizes.reduce((sum, each) => sum + each, 0)
  const request = openRequest(
    new URL(address),
    { method: 'POST', signal: options.signal, headers: { ...options.headers, 'content-length': size } },
    options.machineAddress,
  )
  const response = responseOf(request)
  let sent = 0
  const body = pipeline(async function* () {
    for await (const chunk of contentOf(pieces)) {
      yield chunk
      sent += chunk.length
      options.onProgress(sent / size)
    }
  }, request)
  // A server may refuse before it has read all: its answer counts, not the broken pipe.
  body.catch(() => undefined)
  const answer = await response
  const text = await readText(answer)
  const status = answer.statusCode ?? 0
  if (status < 200 || status > 299) throw new Error(`The server answered ${status}: ${text.slice(0, 200)}`)
  return text
}

async function* contentOf(pieces: Piece[]) {
  for (const piece of pieces) {
    if (typeof piece !== 'string') yield* createReadStream(piece.file) as AsyncIterable<Buffer>
    else if (piece) yield Buffer.from(piece)
  }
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
