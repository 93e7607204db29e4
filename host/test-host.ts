import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import WebSocket from 'ws'
import { startHost } from './host'

interface Answer {
  status: number
  headers: Record<string, any>
  text: string
}

/** A real host with folders of its own, and a client that behaves like its page. */
export async function startTestHost() {
  const folder = mkdtempSync(join(tmpdir(), 'lathmere-host-'))
  const pageFolder = join(folder, 'page')
  await mkdir(pageFolder)
  writeFileSync(join(pageFolder, 'index.html'), '<html><head></head><body>the page</body></html>')
  const dataFolder = join(folder, 'data')
  const host = await startHost({ port: 0, dataFolder, pageFolder, packagesFolder: join(folder, 'exts'), shim: 'shim' })
  const { host: address, hostname, port, origin } = new URL(host.url)

  /** Sends a path as it stands: `fetch` would tidy it first. */
  const send = (path: string, options: { method?: string; headers?: object; body?: string | Buffer } = {}) =>
    new Promise<Answer>((resolve, reject) => {
      const { method = 'GET', headers = {}, body } = options
      const sent = request({ host: hostname, port, path, method, headers: { host: address, ...headers } }, (reply) => {
        const chunks: Buffer[] = []
        reply.on('data', (chunk) => chunks.push(chunk))
        reply.on('end', () =>
          resolve({ status: reply.statusCode!, headers: reply.headers, text: Buffer.concat(chunks).toString() }),
        )
        reply.on('error', reject)
      })
      sent.on('error', reject)
      sent.end(body)
    })

  const cookie: string = (await send('/')).headers['set-cookie'][0].split(';')[0]
  const asPage = { cookie, origin, 'sec-fetch-site': 'same-origin' }
  const ask = (path: string, options: Parameters<typeof send>[1] = {}) =>
    send(path, { ...options, headers: { ...asPage, ...options.headers } })

  const socket = new WebSocket(`ws://${address}/bridge`, { headers: asPage })
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  const events: { service: string; eventName: string; data: any }[] = []
  const replies = new Map<number, (reply: any) => void>()
  socket.on('message', (text) => {
    const { type, data } = JSON.parse(String(text))
    if (type === 'response') replies.get(data.id)?.(data)
    else events.push(data)
  })
  let count = 0
  /** Calls a method of a service; a failed reply rejects with its message. */
  const call = (service: string, method: string, ...params: unknown[]) =>
    new Promise<any>((resolve, reject) => {
      const id = ++count
      replies.set(id, ({ code, data, message }) => (code === 0 ? resolve(data) : reject(new Error(message))))
      socket.send(JSON.stringify({ id, service, method, params }))
    })

  return {
    ...host,
    folder,
    asPage,
    send,
    ask,
    call,
    events,
    async stop() {
      socket.terminate()
      await host.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export type TestHost = Awaited<ReturnType<typeof startTestHost>>
