let last: Promise<unknown> = Promise.resolve()

/**
 * Loading, saving and changing pages or projects happen one after the other, or the content of one would land in
 * another. Only what the user or a timer starts asks for a turn; what it calls runs within it.
 */
export function inTurn<T>(run: () => Promise<T>): Promise<T> {
  const result = last.then(run, run)
  last = result.catch(() => undefined)
  return result
}
