import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Accounts } from './accounts'
import { communityRoutes } from './community'
import { Contents } from './contents'
import { materialRoutes } from './materials'
import { photoRoutes } from './photos'
import { projectRoutes } from './projects'
import { Records } from './records'
import { findRoute, Refusal, type Routes } from './routes'
import { sitePage } from './site-page'
import { smartFillRoutes } from './smart-fill'
import materialPage from './material-search.html?raw'
import signInPage from './sign-in.html?raw'

interface CloudOptions {
  address?: string
  /** 0 takes any free port. */
  port?: number
  /** Keeps accounts and files from start to start; without it they go with the cloud. */
  folder?: string
}

const LARGEST_BODY = 16 * 1024 ** 2

/** Stands in for the maker's cloud: accounts, project files, materials and versions, all at one address. */
export class Cloud {
  readonly contents = new Contents(() => this.url)
  url = ''
  private readonly server: Server
  private readonly folder: string
  private readonly accounts: Accounts
  private readonly routes: Routes

  constructor(private readonly options: CloudOptions = {}) {
    this.folder = options.folder ?? mkdtempSync(join(tmpdir(), 'lathmere-cloud-'))
    const records = new Records(this.folder)
    const baseUrl = () => this.url
    this.accounts = new Accounts(records)
    this.routes = {
      ...this.accounts.routes,
      ...this.contents.routes,
      ...materialRoutes(records, baseUrl),
      ...projectRoutes(records, baseUrl),
      ...photoRoutes(records, baseUrl),
      ...smartFillRoutes(records, baseUrl),
      ...communityRoutes(baseUrl),
    }
    this.server = createServer((request, response) => void this.answer(request, response))
  }

  start(): Promise<this> {
    const { address = '127.0.0.1', port = 0 } = this.options
    return new Promise((resolve, reject) => {
      this.server.once('error', reject)
      this.server.listen(port, address, () => {
        this.url = `http://${address}:${port || (this.server.address() as AddressInfo).port}`
        resolve(this)
      })
    })
  }

  close(): Promise<void> {
    return new Promise((resolve) => {
      this.server.close(() => {
        if (!this.options.folder) rmSync(this.folder, { recursive: true, force: true })
        resolve()
      })
      this.server.closeAllConnections()
    })
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams: query } = new URL(request.url ?? '/', this.url)
    const method = request.method ?? 'GET'
    const reply = (body: object) =>
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(body))
    try {
      if (method === 'GET' && pathname.startsWith('/pages/')) return this.showPage(pathname, response)
      const route = findRoute(this.routes, method, pathname)
      // Whoever follows a link of the application comes to a page, wherever it lies on the maker's site.
      if (!route && method === 'GET' && request.headers.accept?.includes('text/html'))
        return this.showPage(pathname, response)
      if (!route) {
        response.writeHead(404).end()
        return
      }
      const body = request.headers['content-type']?.includes('json') ? JSON.parse(await readBody(request)) : {}
      const user = this.accounts.userOf(request.headers.utoken)
      const data = await route.handler({ path: route.path, query, body, user, request, response })
      if (!response.headersSent) reply({ code: 0, data, message: 'ok' })
    } catch (error) {
      const { message } = error as Error
      if (response.headersSent) response.destroy()
      else reply({ code: error instanceof Refusal ? error.code : 500, message })
    }
  }

  private showPage(pathname: string, response: ServerResponse) {
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' })
    if (/^\/pages\/account\/[^/]*\/login/.test(pathname)) response.end(signInPage)
    else if (pathname === '/pages/material/search') response.end(materialPage)
    else response.end(sitePage(pathname))
  }
}

export const startCloud = (options?: CloudOptions) => new Cloud(options).start()

async function readBody(request: IncomingMessage) {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length
    if (size > LARGEST_BODY) throw new Refusal(413, 'The request is too large')
    parts.push(part)
  }
  return Buffer.concat(parts).toString() || '{}'
}
