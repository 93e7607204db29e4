import { createWriteStream } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { replaceWith } from '../files/replace-file'
import { openRequest, responseOf, type MachineAddressOf } from './outgoing'

const MOST_REDIRECTS = 5
/** A connection on which nothing has come for so long is taken for lost. */
const LONGEST_SILENCE_MS = 30_000

/** What is downloaded may be run or burnt, so it comes encrypted; only a stand-in on this computer need not be. */
export function isTrustedSource(url: URL) {
  return url.protocol === 'https:' || (url.protocol === 'http:' && /^(localhost|127(\.\d+){3})$/.test(url.hostname))
}

interface DownloadOptions {
  machineAddress: MachineAddressOf
  signal: AbortSignal
  /** Gets the part that has come, from 0 to 1. */
  onProgress(part: number): void
}

/** Saves what an address holds; a download that ends early leaves the old file. */
export async function downloadFile(address: string, target: string, options: DownloadOptions) {
  const answer = await openSource(new URL(address), options)
  const size = Number(answer.headers['content-length'] ?? 0)
  let received = 0
  await replaceWith(target, (part) =>
    pipeline(
      answer,
      async function* (source: AsyncIterable<Buffer>) {
        for await (const chunk of source) {
          received += chunk.length
          if (size) options.onProgress(received / size)
          yield chunk
        }
      },
      createWriteStream(part),
      { signal: options.signal },
    ),
  )
}

async function openSource(url: URL, options: DownloadOptions): Promise<IncomingMessage> {
  for (let step = 0; step <= MOST_REDIRECTS; step++) {
    if (!isTrustedSource(url)) throw new Error('Only https addresses are downloaded')
    const request = openRequest(url, { signal: options.signal }, options.machineAddress)
    request.setTimeout(LONGEST_SILENCE_MS, () => request.destroy(new Error('The server has stopped answering')))
    const response = responseOf(request)
    request.end()
    const answer = await response
    const status = answer.statusCode ?? 0
    if (status === 200) return answer
    answer.resume()
    if (status < 300 || status > 399 || !answer.headers.location) throw new Error(`The server answered ${status}`)
    url = new URL(answer.headers.location, url)
  }
  throw new Error('The address leads round in circles')
}
