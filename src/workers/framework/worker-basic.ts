import EventEmitter from 'eventemitter3'
import { newId } from '@/common/ids'
import { hearFaults } from './hear-faults'
import { HandedOver, type WorkerFactory, type WorkerReplyMessage } from './messages'

interface Pending {
  resolve(value: unknown): void
  reject(error: Error): void
}

/** Milliseconds that a worker waits for the next task: to start one takes longer than most tasks. */
export const IDLE_TIME = 5000

/** Speaks request and reply with one worker. Messages that answer nothing are passed on as "message" events. */
export class WorkerBasic extends EventEmitter<'error' | 'message'> {
  private current: Worker | undefined
  private readonly pending = new Map<string, Pending>()
  private idleTimer: ReturnType<typeof setTimeout> | undefined

  /** A worker with an idle time ends so long after its last answer; a later request starts another. */
  constructor(
    private readonly factory?: WorkerFactory,
    private readonly idleTime = 0,
  ) {
    super()
    this.current = this.start()
  }

  get isBusy(): boolean {
    return this.pending.size > 0
  }

  get worker(): Worker | undefined {
    return this.current
  }

  /** Whether a request may replace a worker that has failed. */
  protected get restarts(): boolean {
    return true
  }

  /** Milliseconds; without a time-out it waits as long as it takes. */
  request<T = unknown>(message: { type: string; data?: unknown }, timeout = 0): Promise<T> {
    if (!this.current && this.restarts) this.current = this.start()
    const worker = this.current
    if (!worker) return Promise.reject(new Error('worker is not define.'))
    clearTimeout(this.idleTimer)
    const reqId = newId()
    return new Promise<T>((resolve, reject) => {
      const timer = timeout > 0 ? setTimeout(() => reject(new Error('worker request error')), timeout) : undefined
      this.pending.set(reqId, {
        resolve: (value) => {
          clearTimeout(timer)
          resolve(value as T)
        },
        reject: (error) => {
          clearTimeout(timer)
          reject(error)
        },
      })
      const { data, buffers } = HandedOver.of(message.data)
      worker.postMessage({ ...message, data, reqId }, buffers)
    })
  }

  destroy(): void {
    this.removeAllListeners()
    this.end('worker did destroy')
  }

  private start(): Worker | undefined {
    const worker = this.factory && hearFaults(this.factory())
    worker?.addEventListener('error', (event) => {
      this.emit('error', event)
      if (worker === this.current) this.end(event.message || 'worker failed')
    })
    worker?.addEventListener('message', ({ data }: MessageEvent<WorkerReplyMessage>) => {
      if (data?.reqId) this.settle(data)
      else this.emit('message', data)
    })
    return worker
  }

  private settle({ reqId, type, data, error }: WorkerReplyMessage): void {
    const request = this.pending.get(reqId)
    if (!request) return
    this.pending.delete(reqId)
    if (this.idleTime && !this.isBusy) this.idleTimer = setTimeout(() => this.end('worker is idle'), this.idleTime)
    if (error === undefined && type !== 'error') return request.resolve(data)
    request.reject(new Error(String(error)))
    // What is left in a worker after a failure cannot be trusted.
    this.end('worker did destroy')
  }

  private end(reason: string): void {
    clearTimeout(this.idleTimer)
    this.current?.terminate()
    this.current = undefined
    const waiting = [...this.pending.values()]
    this.pending.clear()
    for (const { reject } of waiting) reject(new Error(reason))
  }
}
