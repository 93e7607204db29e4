import { reportFault } from '@/common/faults'

export class TimeoutError extends Error {
  readonly isTimeout = true

  constructor(message = 'function did not complete within allowed time') {
    super(message)
    this.name = 'TimeoutError'
  }
}

/** Runs an operation and fails when it takes longer than `ms`; the operation itself goes on. */
export async function withTimeout<T>(
  operation: () => T | Promise<T>,
  ms = 60_000,
  error: Error = new TimeoutError(),
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(error), ms)
  })
  try {
    return await Promise.race([operation(), limit])
  } finally {
    clearTimeout(timer)
  }
}

export const raceWithTimeout = <T>(task: Promise<T>, ms: number): Promise<T> =>
  withTimeout(() => task, ms, new Error('Timed out'))

/** Lets go when the signal ends: an answer may take a person minutes, or never come. */
export const orAborted = <T>(answer: T | Promise<T>, signal?: AbortSignal): Promise<T> =>
  new Promise((resolve, reject) => {
    const letGo = () => reject(signal!.reason)
    if (signal?.aborted) letGo()
    signal?.addEventListener('abort', letGo, { once: true })
    Promise.resolve(answer)
      .then(resolve, reject)
      .finally(() => signal?.removeEventListener('abort', letGo))
  })

export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/** Acts on the last of so many calls, if they come within so many milliseconds: hasty taps on a hidden place, say. */
export function onRepeated(times: number, ms: number, act: () => unknown): () => void {
  let calls = 0
  return () => {
    if (!calls)
      setTimeout(() => {
        calls = 0
      }, ms)
    if (++calls === times) act()
  }
}

export interface Timer {
  start(restart?: boolean): void
  stop(): void
}

/** A repeating timer that is begun and ended by hand. */
export function createInterval(action: () => void, period = 1000, { immediate = false } = {}): Timer {
  let handle: ReturnType<typeof setInterval> | undefined
  const timer: Timer = {
    start() {
      clearInterval(handle)
      handle = setInterval(action, period)
    },
    stop() {
      clearInterval(handle)
      handle = undefined
    },
  }
  if (immediate) timer.start()
  return timer
}

/** A single delay; `start(true)` begins it anew. */
export function createTimeout(action: () => void, delay = 3000, { immediate = false } = {}): Timer {
  let handle: ReturnType<typeof setTimeout> | undefined
  const timer: Timer = {
    start(restart = false) {
      if (restart) clearTimeout(handle)
      handle = setTimeout(action, delay)
    },
    stop() {
      clearTimeout(handle)
      handle = undefined
    },
  }
  if (immediate) timer.start()
  return timer
}

/**
 * Hands a value on once it has rested. While the last one is still being handled, others are dropped: their owner shows
 * `isRunning`. Fit for Vue's `reactive`.
 */
export class DebouncedUpdater<T> {
  isRunning = false
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    public value: T,
    private readonly handler: ((value: T) => unknown) | undefined,
    private readonly wait = 300,
  ) {}

  async update(value: T = this.value): Promise<void> {
    if (this.isRunning || !this.handler) return
    this.isRunning = true
    try {
      await this.handler(value)
    } catch (error) {
      reportFault('A changed value was not taken over:', error)
    } finally {
      this.isRunning = false
    }
  }

  updateLater(value?: T): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.update(value), this.wait)
  }
}
