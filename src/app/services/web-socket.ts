import type { BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

/** The `data` of a socket's events; bytes come as numbers. */
export interface HostSocketEvent {
  url: string
  eventName: 'onopen' | 'onclose' | 'onerror' | 'onmessage'
  data?: any
}

type SocketListener = (event: BridgeEvent & { data: HostSocketEvent }) => void

/** Sockets that the host opens; one listener for each address. */
export class WebSocketService extends DFService {
  private readonly listeners = new Map<string, SocketListener>()

  constructor() {
    super('qwebsocket')
  }

  override processEvent(event: BridgeEvent): void {
    this.listeners.get(event.data?.url)?.(event as Parameters<SocketListener>[0])
  }

  createSocket = (url: string) => this.request('createSocket', [url], HOST_LIMIT_MS)
  send = (url: string, data: string | Iterable<number>) =>
    this.request('send', [url, typeof data === 'string' ? data : Array.from(data)], HOST_LIMIT_MS)
  close = (url: string, code?: number, reason?: string) => this.request('close', [url, code, reason], HOST_LIMIT_MS)

  addEventListener = (url: string, listener: SocketListener) => void this.listeners.set(url, listener)
  removeEventListener = (url: string) => void this.listeners.delete(url)
}
