interface StorageCopy {
  /** Values that the host had kept when the page started. */
  stored: Record<string, string>
  set(key: string, value: string): void
  remove(key: string): void
  clear(): void
}

/** An iPhone may wipe the page's storage: every change goes to the host's copy too, which fills it again. */
export function mirrorStorage(page: Storage, copy: StorageCopy) {
  const kept = new Map(Object.entries(copy.stored))
  return {
    setItem(key: string, value: string) {
      page.setItem(key, value)
      kept.set(key, String(value))
      copy.set(key, value)
    },
    getItem(key: string) {
      const value = page.getItem(key)
      const lost = value === null ? kept.get(key) : undefined
      if (lost === undefined) return value
      page.setItem(key, lost)
      return lost
    },
    removeItem(key: string) {
      page.removeItem(key)
      kept.delete(key)
      copy.remove(key)
    },
    clear() {
      page.clear()
      kept.clear()
      copy.clear()
    },
    key: (index: number) => page.key(index),
  }
}
