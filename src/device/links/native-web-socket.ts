import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import type { HostSocketEvent } from '@/app/services/web-socket'
import type { MachineSocket } from './socket-protocol'

const CONNECTING = 0
const OPEN = 1
const CLOSING = 2
const CLOSED = 3

/** A socket that the native host holds. */
export class NativeWebSocket implements MachineSocket {
  readyState = CLOSED
  onopen: MachineSocket['onopen'] = null
  onclose: MachineSocket['onclose'] = null
  onerror: MachineSocket['onerror'] = null
  onmessage: MachineSocket['onmessage'] = null

  constructor(readonly url: string) {
    this.readyState = CONNECTING
    DeApi.webSocket.addEventListener(url, ({ data }) => this.take(data))
    DeApi.webSocket.createSocket(url).catch((error: unknown) => this.take({ url, eventName: 'onerror', data: error }))
  }

  send(data: string | ArrayBuffer | ArrayBufferView): void {
    if (this.readyState !== OPEN) throw new Error('WebSocket is not connected')
    const bytes = ArrayBuffer.isView(data) ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength) : data
    const sent = DeApi.webSocket.send(this.url, typeof bytes === 'string' ? bytes : new Uint8Array(bytes))
    sent.catch((error: unknown) => appLogger.warn('not sent', this.url, error))
  }

  close(code = 3001, reason = 'active disconnect'): void {
    if (this.readyState !== CLOSED) this.readyState = CLOSING
    DeApi.webSocket.close(this.url, code, reason).catch(() => undefined)
  }

  destroy(): void {
    DeApi.webSocket.removeEventListener(this.url)
  }

  private take({ eventName, data }: HostSocketEvent): void {
    switch (eventName) {
      case 'onopen':
        // First, so that a listener can send.
        this.readyState = OPEN
        return this.onopen?.()
      case 'onclose':
        this.readyState = CLOSED
        return this.onclose?.({ code: data?.code ?? 1000, reason: data?.reason ?? '连接关闭' })
      case 'onerror':
        this.readyState = CLOSED
        return this.onerror?.(new Event(`onerror reason: ${data?.error ?? data}`))
      case 'onmessage':
        if (typeof data === 'string') this.onmessage?.({ data })
        else if (Array.isArray(data)) this.onmessage?.({ data: Uint8Array.from(data).buffer })
        else appLogger.warn('原生端返回的data不是字符串也不是二进制数组', this.url)
    }
  }
}
