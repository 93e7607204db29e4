import { createServer, STATUS_CODES, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import type { HostContext } from '../bridge/service'
import type { SocketBridge } from '../bridge/socket-bridge'
import { PathRefused } from '../paths/path-resolver'
import { version } from '../version'
import type { Door } from './door'
import { deviceSocket } from './device-socket'
import { sendEnded } from './ended-page'
import { fileRoutes } from './file-routes'
import { HttpError, sendJson, type Handler } from './http'
import { modulePath } from './module-route'
import type { PageFiles } from './page-files'
import { sendPage, type PageSource } from './page-route'
import { proxyRoute } from './proxy-route'
import { decodePart, readQuery } from './query'
import { sendFile } from './send-file'

/** Requests over the bridge carry small pictures and texts; large files have their own way. */
const LARGEST_MESSAGE = 256 * 1024 ** 2

/** Takes a connection, at once or later, or refuses it with a status. Nothing is accepted once the caller has left. */
export type SocketHandler = (
  request: IncomingMessage,
  accept: () => WebSocket | undefined,
  refuse: (status: number) => void,
) => void

export interface ServerParts {
  context: HostContext
  door: Door
  page: PageSource
  pageFiles: PageFiles
  bridge: SocketBridge
  /** Serves the page's own modules while it is being developed. */
  modules?: (request: IncomingMessage, response: ServerResponse, next: () => void) => void
}

export function createHostServer(parts: ServerParts): Server {
  const { context, door } = parts
  const routes: Record<string, Handler> = {
    ...fileRoutes(context),
    '/native_proxy': proxyRoute(context),
    '/ended': sendEnded,
    '/host-status': (_, response) => sendJson(response, statusOf(context)),
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    if (!door.knowsHost(request)) throw new HttpError(403, 'This address is not served here')
    if (door.isOwnOrigin(request.headers.origin)) allowPage(request, response)
    if (request.method === 'OPTIONS') {
      response.writeHead(204).end()
      return
    }
    const path = decodePart(request.url!.split('?')[0]).replace(/\/{2,}/g, '/')
    const isPage = path === '/' || path === '/index.html' || request.headers['sec-fetch-dest'] === 'document'
    if (isPage && !Object.hasOwn(routes, path)) return sendPage(response, request.url!, parts.page, door)
    if (!door.admits(request)) throw new HttpError(403, 'Only the page itself may ask for this')
    if (path.split(/[/\\]/).includes('..')) throw new PathRefused(path)
    if (Object.hasOwn(routes, path)) return routes[path](request, response)
    const pageFile = await parts.pageFiles.find(path)
    if (pageFile) {
      await sendFile(request, response, pageFile, true)
      return
    }
    if (await sendFile(request, response, context.resolvePath(modulePath(path) ?? path))) return
    if (!parts.modules) throw new HttpError(404, 'There is no such file')
    parts.modules(request, response, () => sendJson(response, { message: 'There is no such file' }, 404))
  }

  const server = createServer((request, response) => {
    answer(request, response).catch((error: Error) => {
      if (response.headersSent || response.destroyed) {
        response.destroy()
        return
      }
      const status = error instanceof HttpError ? error.status : error instanceof PathRefused ? 403 : 500
      if (status === 500) context.log('error', request.method, request.url!.split('?')[0], error.message)
      sendJson(response, { result: false, message: error.message }, status)
    })
  })
  server.requestTimeout = 0

  const handlers: Record<string, SocketHandler> = {
    '/bridge'(request, accept) {
      const socket = accept()
      if (socket) parts.bridge.accept(socket, readQuery(request.url!).page)
    },
    '/device-socket': deviceSocket(context),
  }
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE })
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    const path = request.url!.split('?')[0]
    const refuse = (status: number) =>
      void socket.end(`HTTP/1.1 ${status} ${STATUS_CODES[status]}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`)
    // While the page is being developed its tools have a socket of their own.
    if (!Object.hasOwn(handlers, path)) return parts.modules ? undefined : refuse(404)
    if (!door.knowsHost(request) || !door.admits(request)) return refuse(403)
    const accept = () => {
      let accepted: WebSocket | undefined
      sockets.handleUpgrade(request, socket, head, (client) => {
        accepted = client
      })
      return accepted
    }
    socket.on('error', () => socket.destroy())
    handlers[path](request, accept, refuse)
  })
  return server
}

/** The state of the host, for whoever looks for a fault; the page's developer screen opens it. */
const statusOf = ({ folders, ownAddress }: HostContext) => ({
  version,
  folders,
  ownAddress,
  system: `${process.platform} ${process.arch}, Node ${process.versions.node}`,
  memory: process.memoryUsage(),
  runningSeconds: Math.round(process.uptime()),
})

/** At another port of the host even its own page is a stranger to the browser. */
function allowPage({ headers }: IncomingMessage, response: ServerResponse) {
  response.setHeader('access-control-allow-origin', headers.origin!)
  response.setHeader('access-control-allow-credentials', 'true')
  response.setHeader('access-control-allow-methods', 'GET, POST, PUT, PATCH, DELETE')
  response.setHeader('access-control-allow-headers', headers['access-control-request-headers'] ?? '')
}
