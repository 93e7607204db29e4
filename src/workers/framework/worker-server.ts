/*
 * Runs inside a worker and answers what the two clients in the page send. Both servers look up a
 * handler by the message's type, await its result and post it back with any buffers handed over.
 * `WorkerServer` answers on the worker's global channel and marks replies with `reqId`, while
 * `PoolWorkerServer` answers on the port that came with the task. Faults that a handler survives
 * travel apart from the replies.
 */
import { sendFaultsTo } from '@/common/faults'
import {
  errorText,
  HandedOver,
  type PoolTaskMessage,
  type WorkerFaultMessage,
  type WorkerRequestMessage,
} from './messages'

type Handlers = Record<string, (data: any) => unknown>
type PoolHandlers = Record<string, (...params: any[]) => unknown>

/**
 * Only the table's own keys count, so a type such as "toString" finds nothing on the prototype.
 * Both callers look up inside their `try`, which turns the throw into an error reply.
 */
const handlerOf = <T>(table: Record<string, T>, type: string): T => {
  if (!Object.hasOwn(table, type)) throw new Error(`No handler for ${type}`)
  return table[type]
}

function sendFaultsToPage(): void {
  sendFaultsTo((text, ...details) => {
    const message: WorkerFaultMessage = { type: 'fault', fault: [text, ...details] }
    // Posting throws when a detail can't be cloned, a function for example; the details are then
    // sent as text.
    try {
      self.postMessage(message)
    } catch {
      // Some details can't leave the worker.
      self.postMessage({ ...message, fault: [text, ...details.map(errorText)] })
    }
  })
}

/** Worker side of `WorkerBasic`: every request is answered, by the handler's result or by its failure. */
export class WorkerServer {
  constructor(handlers: Handlers) {
    sendFaultsToPage()
    // This message has no `reqId`, so `WorkerBasic` emits it as a "message" event and rejects no
    // request.
    self.addEventListener('error', ({ filename, lineno, colno, message }) =>
      this.send({ type: 'error', data: { source: filename, lineno, colno, error: message } }),
    )
    // Requests may overlap while handlers wait, so replies can leave in another order than the
    // requests came.
    self.addEventListener('message', async ({ data: request }: MessageEvent<WorkerRequestMessage>) => {
      const { type, reqId } = request
      try {
        const { data, buffers } = HandedOver.of(await handlerOf(handlers, type)(request.data))
        // If the result can't be cloned, this throws as well and the request is answered with an
        // error.
        this.send({ type, reqId, data }, buffers)
      } catch (error) {
        // An error reply makes `WorkerBasic` end this worker, which also rejects its other open
        // requests.
        this.send({ type, reqId, error: errorText(error) })
      }
    })
  }

  send(message: object, buffers: Transferable[] = []): void {
    self.postMessage(message, { transfer: buffers })
  }
}

/** Worker side of `WorkerPool`: one answer for each task, on the task's own port. */
export class PoolWorkerServer {
  constructor(handlers: PoolHandlers) {
    sendFaultsToPage()
    self.addEventListener('message', async ({ data, ports: [port] }: MessageEvent<PoolTaskMessage>) => {
      // A malformed task gets a reply without `error`, so the pool fulfils it with null. Without a
      // port nothing is sent.
      if (!data?.type || !Array.isArray(data.params)) return port?.postMessage({ success: false, data: null })
      const { type, params, pid } = data
      try {
        const { data: answer, buffers } = HandedOver.of(await handlerOf(handlers, type)(...params))
        port.postMessage({ success: true, pid, data: answer }, buffers)
      } catch (error) {
        // Unlike `WorkerBasic`, the pool keeps the worker after such a reply and gives it the next
        // task.
        port.postMessage({ success: false, pid, data: null, error: errorText(error) })
      }
    })
  }
}
