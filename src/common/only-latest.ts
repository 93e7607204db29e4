/** Runs one task at a time: a newer one ends the one before, and begins when that has let go of its files. */
export function onlyLatest() {
  let current = new AbortController()
  let last: Promise<unknown> = Promise.resolve()
  return {
    run<T>(task: (signal: AbortSignal) => Promise<T>): Promise<T> {
      current.abort()
      const { signal } = (current = new AbortController())
      const next = last.then(async () => {
        signal.throwIfAborted()
        // What was overtaken has neither succeeded nor failed, however it came to its end.
        return task(signal).finally(() => signal.throwIfAborted())
      })
      last = next.catch(() => undefined)
      return next
    },
    end: () => current.abort(),
  }
}
