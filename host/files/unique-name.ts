let last = 0

/** The time in milliseconds, but never the same twice. */
export function uniqueStamp() {
  last = Math.max(Date.now(), last + 1)
  return String(last)
}
