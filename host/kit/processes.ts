import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { JobError } from './manifest'
import type { KitTasks } from './tasks'
import type { TaskReply } from './worker'

const MOST_PROCESSES = 4
const IDLE_TIME_MS = 5000

interface Call {
  name: keyof KitTasks
  args: unknown[]
  resolve(value: unknown): void
  reject(error: Error): void
}

interface KitProcess {
  child: ChildProcess
  call?: Call
  /** Why it was ended from here. */
  reason?: string
  hasWorked: boolean
}

/**
 * Runs the kit's tasks in processes of their own, a few at once: one that is cancelled or dies takes nothing with it but
 * its own task. A new process has to load the code first, so a free one always waits for the next task.
 */
export class KitProcesses {
  private readonly processes = new Set<KitProcess>()
  private readonly waiting: Call[] = []
  private isClosed = false
  private idleTimer?: NodeJS.Timeout

  constructor(private readonly program: string) {
    // From its sources the host runs without a built kit.
    if (existsSync(program)) this.keepOneReady()
  }

  run<Name extends keyof KitTasks>(
    name: Name,
    ...args: Parameters<KitTasks[Name]>
  ): Promise<Awaited<ReturnType<KitTasks[Name]>>> {
    if (this.isClosed) return Promise.reject(new Error('closed'))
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
    const running = [...this.processes].filter(({ call }) => isMeant(call))
    await Promise.all(running.map((each) => this.end(each, 'cancelled')))
  }

  async close(): Promise<void> {
    this.isClosed = true
    clearTimeout(this.idleTimer)
    for (const call of this.waiting.splice(0)) call.reject(new Error('closed'))
    await Promise.all([...this.processes].map((each) => this.end(each, 'closed')))
  }

  private startNext(): void {
    if (this.isClosed || !this.waiting.length) return
    const free = this.free()[0] ?? this.open()
    if (!free) return
    const call = this.waiting.shift()!
    free.call = call
    free.hasWorked = true
    free.child.send({ name: call.name, args: call.args })
    this.keepOneReady()
  }

  /** Those that have worked come first: they are the fastest for the next task. */
  private free(): KitProcess[] {
    return [...this.processes]
      .filter(({ call, reason }) => !call && !reason)
      .sort((one, other) => Number(other.hasWorked) - Number(one.hasWorked))
  }

  private keepOneReady(): void {
    if (!this.free().length) this.open()
  }

  private open(): KitProcess | undefined {
    if (this.isClosed || this.processes.size >= MOST_PROCESSES) return undefined
    const child = spawn(process.execPath, [this.program], {
      serialization: 'advanced',
      // Standard output belongs to the host: whoever started it reads its address there.
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      windowsHide: true,
    })
    const opened: KitProcess = { child, hasWorked: false }
    this.processes.add(opened)
    child.on('message', (reply: TaskReply) => this.takeReply(opened, reply))
    child.on('exit', (code, signal) => this.forget(opened, `The kit's process ended (${signal ?? code})`))
    child.on('error', (error) => {
      // Only one that could not be started has no "exit"; one that dies while it is spoken to has both.
      if (child.pid === undefined) this.forget(opened, error.message)
    })
    return opened
  }

  private takeReply(from: KitProcess, { result, error, isJobError }: TaskReply): void {
    const { call } = from
    from.call = undefined
    if (error === undefined) call?.resolve(result)
    else call?.reject(isJobError ? new JobError(error) : new Error(error))
    this.startNext()
    clearTimeout(this.idleTimer)
    this.idleTimer = setTimeout(() => this.endIdle(), IDLE_TIME_MS).unref()
  }

  /** Idle processes keep memory: one is enough. */
  private endIdle(): void {
    const [, ...surplus] = this.free()
    for (const each of surplus) void this.end(each, 'idle')
  }

  /** The call fails only when the process is gone: nothing writes to its files any more, and none is kept open. */
  private async end(ended: KitProcess, reason: string): Promise<void> {
    if (!this.processes.has(ended)) return
    ended.reason ??= reason
    // It could not be started.
    if (ended.child.pid === undefined) return this.forget(ended, reason)
    const gone = new Promise((resolve) => ended.child.once('exit', resolve))
    ended.child.kill('SIGKILL')
    await gone
  }

  private forget(gone: KitProcess, reason: string): void {
    if (!this.processes.delete(gone)) return
    gone.call?.reject(new Error(gone.reason ?? reason))
    this.startNext()
    // A broken installation would start them without end.
    if (gone.hasWorked) this.keepOneReady()
  }
}
