import { newId } from '@/common/ids'
import { hearFaults } from './hear-faults'
import type { PoolReplyMessage, WorkerFactory } from './messages'
import { IDLE_TIME } from './worker-basic'

type CancelTask = () => void
export type AddCallback = (type: string, cancel: CancelTask) => void

interface PoolTask {
  type: string
  params: unknown[]
  /** Buffers in the parameters that the worker may keep, in place of copies. */
  buffers?: Transferable[]
  /** Receives the task's cancel function when the task starts. */
  addCallback?: AddCallback
}

interface QueuedTask extends PoolTask {
  resolve(value: unknown): void
  reject(error: Error): void
}

interface PoolWorker {
  pid: string
  worker: Worker
}

/** Runs tasks on like workers, up to a fixed number, which end a while after the last task. */
export class WorkerPool {
  private readonly workers: { busy: PoolWorker[]; idle: PoolWorker[] } = { busy: [], idle: [] }
  private readonly tasks: QueuedTask[] = []
  private idleTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly createWorker?: WorkerFactory,
    private readonly maxWorkersSize = 1,
  ) {}

  executeTask<T = unknown>(task: PoolTask): Promise<T> {
    if (!this.createWorker) return Promise.reject(new Error('WorkerClass is not defined'))
    return new Promise<T>((resolve, reject) => {
      this.tasks.push({ ...task, resolve: resolve as QueuedTask['resolve'], reject })
      this.runNext()
    })
  }

  private runNext(): void {
    const { busy, idle } = this.workers
    clearTimeout(this.idleTimer)
    while (this.tasks.length && (idle.length || busy.length < this.maxWorkersSize))
      this.execute(this.tasks.shift()!, idle.shift() ?? { pid: newId(), worker: hearFaults(this.createWorker!()) })
    if (!busy.length && idle.length)
      this.idleTimer = setTimeout(() => idle.splice(0).forEach(({ worker }) => worker.terminate()), IDLE_TIME)
  }

  /** What was asked for together is given up together: nobody wants the rest of it. */
  private dropWaiting(addCallback: AddCallback): void {
    for (const task of this.tasks.splice(0)) {
      if (task.addCallback === addCallback) task.reject(new Error('cancel'))
      else this.tasks.push(task)
    }
  }

  private execute({ type, params, buffers = [], addCallback, resolve, reject }: QueuedTask, thread: PoolWorker): void {
    const { busy, idle } = this.workers
    const { port1: port, port2 } = new MessageChannel()
    busy.push(thread)
    let isDone = false
    const finish = (keepWorker: boolean, settle: () => void) => {
      if (isDone) return
      isDone = true
      port.close()
      thread.worker.removeEventListener('error', fail)
      busy.splice(busy.indexOf(thread), 1)
      if (keepWorker) idle.push(thread)
      else thread.worker.terminate()
      settle()
      this.runNext()
    }
    const fail = (event: ErrorEvent) => finish(false, () => reject(new Error(event.message || 'worker failed')))
    thread.worker.addEventListener('error', fail)
    port.onmessageerror = () => finish(false, () => reject(new Error('unreadable reply')))
    port.onmessage = ({ data: reply }: MessageEvent<PoolReplyMessage>) =>
      finish(true, () => (reply.error === undefined ? resolve(reply.data) : reject(new Error(String(reply.error)))))
    // The worker may be deep in the computation: only its end frees the place for the next task.
    addCallback?.(type, () => {
      if (isDone) return
      this.dropWaiting(addCallback)
      finish(false, () => reject(new Error('cancel')))
    })
    if (!isDone) thread.worker.postMessage({ type, params, pid: thread.pid }, [port2, ...buffers])
  }
}
