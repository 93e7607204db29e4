import { withTimeout } from '@/common/timing'

/** Lets actions wait for one exact line of a machine. */
export class CommandWaiters {
  private readonly waiters = new Map<string, (value: unknown) => void>()

  /** A later wait for the same line takes the place of the earlier one. */
  async wait(line: string, timeout = 30_000, abort?: AbortController): Promise<unknown> {
    let waiter: ((value: unknown) => void) | undefined
    const arrival = new Promise((resolve, reject) => {
      waiter = resolve
      this.waiters.set(line, resolve)
      abort?.signal.addEventListener('abort', () => reject({ error: 'abort', reason: abort.signal.reason }), {
        once: true,
      })
    })
    try {
      return await withTimeout(() => arrival, timeout, new Error(`wait ${line} timeout.`))
    } finally {
      if (this.waiters.get(line) === waiter) this.waiters.delete(line)
    }
  }

  /** Tells whether somebody waited for it. */
  resolve(line: string, value: unknown = line): boolean {
    const waiter = this.waiters.get(line)
    waiter?.(value)
    return !!waiter
  }

  get lines(): string[] {
    return [...this.waiters.keys()]
  }
}
