const FAILED = -1
const NETWORK_FAILED = -2
const CANCELLED = -3

/** Ends a transfer whose place another has taken: nobody waits for its end any more. */
export class Replaced extends Error {}

/** Long transfers that the page can cancel by name; a new one of the same name ends the one before. */
export class Jobs {
  private readonly running = new Map<string, AbortController>()

  async run<T>(name: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    this.running.get(name)?.abort(new Replaced())
    const controller = new AbortController()
    this.running.set(name, controller)
    try {
      return await work(controller.signal)
    } catch (error) {
      // Some versions of Node report the connection that the cancelling has broken, not the cancelling.
      throw controller.signal.aborted ? controller.signal.reason : error
    } finally {
      if (this.running.get(name) === controller) this.running.delete(name)
    }
  }

  cancel(name: string) {
    this.running.get(name)?.abort()
    return this.running.delete(name)
  }

  cancelAll() {
    for (const name of [...this.running.keys()]) this.cancel(name)
  }
}

/** The number by which the page learns why a transfer ended. */
export function failureCode(error: unknown) {
  const { name, code } = error as NodeJS.ErrnoException
  if (name === 'AbortError') return CANCELLED
  return /^(ECONN|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|EHOST|ENET|EPIPE|ERR_STREAM_PREMATURE_CLOSE)/.test(code ?? '')
    ? NETWORK_FAILED
    : FAILED
}
