import type { DFService } from './service'

export interface Request {
  id: number
  service: string
  method: string
  params: unknown
  /** Debug bridge only. */
  url?: string
  client?: string
}

export interface BridgeReply {
  id?: number
  /** 0 is success; everything else, the text "0" included, is failure. */
  code?: unknown
  data?: unknown
  message?: string
}

export interface BridgeEvent {
  service: string
  eventName: string
  data?: any
}

interface Transport {
  request(record: Request): void
}

interface RequestOptions {
  service: string
  method: string
  params?: unknown
  /** Milliseconds; 0 only tells the host, without one the answer may take for ever. */
  timeout?: number
}

interface Pending {
  resolve(value: any): void
  reject(reason: unknown): void
  timer?: ReturnType<typeof setTimeout>
}

export const TIMEOUT_MESSAGE = '原生处理超时'

/** Numbers the requests to the host, matches its replies to them and hands its events to the services. */
export class MiddleCenter {
  delegate: Transport | undefined
  private count = 0
  private readonly pending = new Map<number, Pending>()
  private readonly serviceMap = new Map<string, DFService>()

  request<T = any>({ service, method, params = {}, timeout }: RequestOptions): Promise<T> {
    const id = ++this.count
    return new Promise<T>((resolve, reject) => {
      const entry: Pending = { resolve, reject }
      // The request is known before it is sent: the answer may come at once.
      this.pending.set(id, entry)
      if (timeout !== undefined) entry.timer = setTimeout(() => this.responseTimeOut(id, TIMEOUT_MESSAGE), timeout)
      this.delegate?.request({ id, service, method, params })
    })
  }

  onResponse(reply: BridgeReply | string): void {
    const { id, code, data, message } = (typeof reply === 'string' ? JSON.parse(reply) : reply) as BridgeReply
    const entry = id === undefined ? undefined : this.take(id)
    if (!entry) return
    if (code === 0) return entry.resolve(data)
    console.warn(`原生处理失败: msgId= ${id} 错误提示： ${message}`)
    entry.reject(message)
  }

  processEvent(event: BridgeEvent): void {
    this.serviceMap.get(event.service)?.processEvent(event)
  }

  responseTimeOut(id: number, message: string): void {
    this.responseReject(id, message)
  }

  responseReject(id: number, message: string): void {
    const entry = this.take(id)
    if (!entry) return
    console.warn(`${TIMEOUT_MESSAGE}: msgId=${id}, 错误提示：${message}`)
    entry.reject(message)
  }

  registerService(services: DFService[]): void {
    for (const service of services) this.serviceMap.set(service.serviceName, service)
  }

  private take(id: number): Pending | undefined {
    const entry = this.pending.get(id)
    this.pending.delete(id)
    clearTimeout(entry?.timer)
    return entry
  }
}

export const middleCenter = new MiddleCenter()
