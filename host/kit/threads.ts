import { Worker } from 'node:worker_threads'
import { JobError } from './manifest'
import type { KitTasks } from './tasks'
import type { TaskReply } from './worker'

const MOST_THREADS = 4
/**
 * An idle thread keeps memory, so it is let go soon. The last one stays: a new thread has to load and compile the code
 * again, and takes three times as long for its first job.
 */
const IDLE_TIME = 5000

interface Call {
  name: keyof KitTasks
  args: unknown[]
  resolve(value: unknown): void
  reject(error: Error): void
}

interface Thread {
  worker: Worker
  call?: Call
  idle?: NodeJS.Timeout
}

/** Runs the kit's tasks beside the host's event loop, a few at once; a cancelled one ends at once. */
export class KitThreads {
  private readonly threads = new Set<Thread>()
  private readonly waiting: Call[] = []

  constructor(private readonly script: string) {}

  run<Name extends keyof KitTasks>(
    name: Name,
    ...args: Parameters<KitTasks[Name]>
  ): Promise<Awaited<ReturnType<KitTasks[Name]>>> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ name, args, resolve: resolve as Call['resolve'], reject })
      this.startNext()
    })
  }

  /** Ends all calls of this task, or those whose arguments fit. */
  async cancel<Name extends keyof KitTasks>(
    name: Name,
    fits: (...args: Parameters<KitTasks[Name]>) => boolean = () => true,
  ): Promise<void> {
    const isMeant = (call?: Call) => call?.name === name && fits(...(call.args as Parameters<KitTasks[Name]>))
    for (const call of this.waiting.splice(0)) {
      if (isMeant(call)) call.reject(new Error('cancelled'))
      else this.waiting.push(call)
    }
    const running = [...this.threads].filter((thread) => isMeant(thread.call))
    await Promise.all(running.map((thread) => this.end(thread, 'cancelled')))
  }

  async close(): Promise<void> {
    for (const call of this.waiting.splice(0)) call.reject(new Error('closed'))
    await Promise.all([...this.threads].map((thread) => this.end(thread, 'closed')))
  }

  private startNext(): void {
    if (!this.waiting.length) return
    let thread = [...this.threads].find(({ call }) => !call)
    if (!thread) {
      if (this.threads.size >= MOST_THREADS) return
      thread = this.open()
    }
    clearTimeout(thread.idle)
    const call = this.waiting.shift()!
    thread.call = call
    thread.worker.postMessage({ name: call.name, args: call.args })
  }

  private open(): Thread {
    const worker = new Worker(this.script)
    const thread: Thread = { worker }
    this.threads.add(thread)
    worker.on('message', ({ result, error, isJobError }: TaskReply) => {
      const { call } = thread
      thread.call = undefined
      thread.idle = setTimeout(() => {
        if (this.threads.size > 1) void this.end(thread, 'idle')
      }, IDLE_TIME)
      thread.idle.unref()
      if (error === undefined) call?.resolve(result)
      else call?.reject(isJobError ? new JobError(error) : new Error(error))
      this.startNext()
    })
    worker.on('error', (error) => void this.end(thread, String(error)))
    return thread
  }

  private async end(thread: Thread, reason: string): Promise<void> {
    if (!this.threads.delete(thread)) return
    clearTimeout(thread.idle)
    await thread.worker.terminate()
    thread.call?.reject(new Error(reason))
    this.startNext()
  }
}
