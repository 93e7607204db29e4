/*
 * Sends 200 MB to the host program and reads them back, and measures how far the host's memory
 * grows meanwhile. Data is streamed in both directions, so this process doesn't hold the file
 * either. The reading relies on the file that the saving before it left.
 */
import { randomBytes } from 'node:crypto'
import { request, type IncomingMessage } from 'node:http'
import { Readable, Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { startHostProgram } from '../e2e/harness'
import { measure } from './runner'

const MEGABYTE = 1024 ** 2
const FILE = 200 * MEGABYTE

const host = await startHostProgram()
const { headers } = await fetch(host.url)
/**
 * Keeps just the name and value of the first cookie, without attributes such as its path; requests
 * send it back.
 */
const cookie = headers.getSetCookie()[0].split(';')[0]

/**
 * Resolves as soon as the answer's headers are there. Its body is still unread, and the caller has
 * to consume it.
 */
function send(method: string, path: string, body?: Readable) {
  return new Promise<IncomingMessage>((resolve, reject) => {
    const sent = request(new URL(path, host.url), { method, headers: { cookie } }, resolve).on('error', reject)
    if (body) pipeline(body, sent).catch(reject)
    else sent.end()
  })
}

async function memory() {
  const answer = await send('GET', '/host-status')
  let text = ''
  for await (const chunk of answer) text += chunk
  return JSON.parse(text).memory.rss / MEGABYTE
}

/** The most that the host's memory grows while something runs. */
async function growth(run: () => Promise<unknown>) {
  const before = await memory()
  let most = before
  // Samples every 20 ms, so a shorter peak can slip through. One more sample is taken after the
  // run.
  const watch = setInterval(async () => {
    most = Math.max(most, await memory())
  }, 20)
  await run()
  clearInterval(watch)
  return Math.max(most, await memory()) - before
}

const chunk = randomBytes(MEGABYTE)
/**
 * Yields the same megabyte again and again. Sizes have to be whole megabytes, or the last chunk
 * goes beyond them.
 */
function* content(size: number) {
  for (let sent = 0; sent < size; sent += MEGABYTE) yield chunk
}

async function save(size: number) {
  const answer = await send('POST', '/savefile?type=fullpath&path=large&isAppend=false', Readable.from(content(size)))
  // Lets the unread body of the answer flow away, so that the connection can finish.
  answer.resume()
}

async function load() {
  let size = 0
  const count = new Writable({
    write(part, _, done) {
      size += part.length
      done()
    },
  })
  await pipeline(await send('POST', '/readFile?filePath=large'), count)
  return size
}

try {
  // A small round trip first, so that what the host sets up on first use doesn't count as growth.
  await save(10 * MEGABYTE)
  await load()
  await measure('200 MB to the host: growth of its memory', 'MB', 50, () => growth(() => save(FILE)))
  await measure('200 MB from the host: growth of its memory', 'MB', 50, () =>
    growth(async () => {
      if ((await load()) !== FILE) throw new Error('The file is not whole')
    }),
  )
} finally {
  await host.stop()
}
