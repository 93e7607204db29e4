import { WebSocket } from 'ws'
import type { CreateService } from '../bridge/service'

/** Sockets to machines that the host holds for the page; each is known by its address. */
export const createWebSocketService: CreateService = ({ emit, machineAddress }) => {
  const sockets = new Map<string, WebSocket>()

  function open(url: string) {
    const { protocol, hostname, port, pathname, search } = new URL(url)
    if (protocol !== 'ws:' && protocol !== 'wss:') throw new Error(`${url} is no socket address`)
    const target = machineAddress(hostname, Number(port) || (protocol === 'ws:' ? 80 : 443))
    sockets.get(url)?.terminate()
    const socket = new WebSocket(`${protocol}//${target.host}:${target.port}${pathname}${search}`)
    sockets.set(url, socket)
    const sendToPage = (eventName: string, data: unknown) => {
      if (sockets.get(url) === socket) emit('qwebsocket', eventName, { url, eventName, data })
    }
    socket.on('open', () => sendToPage('onopen', null))
    socket.on('message', (data, isBinary) => sendToPage('onmessage', isBinary ? [...(data as Buffer)] : String(data)))
    socket.on('error', (error) => sendToPage('onerror', { error: error.message }))
    socket.on('close', (code, reason) => {
      sendToPage('onclose', { code, reason: String(reason) })
      if (sockets.get(url) === socket) sockets.delete(url)
    })
  }

  return {
    name: 'qwebsocket',
    methods: {
      createSocket(url: string) {
        open(url)
        return true
      },
      send(url: string, data: string | number[]) {
        const socket = sockets.get(url)
        if (socket?.readyState !== WebSocket.OPEN) throw new Error(`The socket to ${url} is not open`)
        socket.send(typeof data === 'string' ? data : Uint8Array.from(data))
        return true
      },
      close(url: string, code?: number, reason?: string) {
        sockets.get(url)?.close(code, reason)
        return true
      },
    },
    close: () => sockets.forEach((socket) => socket.terminate()),
  }
}
