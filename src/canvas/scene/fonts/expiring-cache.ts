/** Lifetime of entries that nobody has pinned (ms). */
export const EXPIRED_AT = 10_000

/** Forgets its entries after a while, but for the pinned ones. */
export class ExpiringCache<T> {
  private readonly entries = new Map<string, T>()
  private readonly pinned = new Set<string>()
  private sweep: ReturnType<typeof setTimeout> | undefined

  has(key: string): boolean {
    return this.entries.has(key)
  }

  get(key: string): T | undefined {
    return this.entries.get(key)
  }

  set(key: string, value: T): void {
    this.entries.set(key, value)
    this.sweepLater()
  }

  /** Keeps an entry for good, also before it is there. */
  pin(key: string): void {
    this.pinned.add(key)
  }

  unpin(key: string): void {
    this.pinned.delete(key)
    this.sweepLater()
  }

  private sweepLater(): void {
    this.sweep ??= setTimeout(() => {
      this.sweep = undefined
      for (const key of this.entries.keys()) if (!this.pinned.has(key)) this.entries.delete(key)
    }, EXPIRED_AT)
  }
}
