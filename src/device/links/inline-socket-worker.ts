import EventEmitter from 'eventemitter3'
import { appLogger } from '@/app/log/app-logger'
import { NativeWebSocket } from './native-web-socket'
import { SocketProtocol } from './socket-protocol'

const OPENING_TIME = 8000

/** Stands in for the worker client where the native host has to hold the socket. */
export class InlineSocketWorker extends EventEmitter<'message' | 'error'> {
  private socket: NativeWebSocket | undefined
  private readonly pending = new Set<(reason: Error) => void>()
  private readonly handlers: Record<string, (data: any) => unknown>

  constructor() {
    super()
    const { createSocket, closeSocket, execCmd } = new SocketProtocol({
      open: (url) => {
        this.socket = new NativeWebSocket(url)
        return this.socket
      },
      report: (report) => this.emit('message', report),
      log: (...about) => appLogger.debug(...about),
    })
    this.handlers = { createSocket, closeSocket, execCmd }
  }

  async create(url: string, isHeartbeat = false): Promise<void> {
    try {
      await this.request({ type: 'createSocket', data: { url, isHeartbeat } }, OPENING_TIME)
    } catch (error) {
      this.destroy()
      throw error
    }
  }

  close(): void {
    this.handlers.closeSocket(undefined)
  }

  /** Milliseconds; without a time-out it waits as long as it takes. */
  request<T = unknown>({ type, data }: { type: string; data?: unknown }, timeout = 0): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      const timer = timeout > 0 ? setTimeout(() => fail(new Error('worker request error')), timeout) : undefined
      const end = () => {
        clearTimeout(timer)
        this.pending.delete(fail)
      }
      const fail = (reason: Error) => {
        end()
        reject(reason)
      }
      this.pending.add(fail)
      Promise.resolve(data)
        .then(this.handlers[type])
        .then((result) => {
          end()
          resolve(result as T)
        }, fail)
    })
  }

  destroy(): void {
    for (const fail of this.pending) fail(new Error('native socket did destroy'))
    this.removeAllListeners()
    this.close()
    this.socket?.destroy()
  }
}
