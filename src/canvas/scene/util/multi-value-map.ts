/** A map that keeps a set of values for every key. */
export class MultiValueMap<K, V> implements Iterable<V> {
  private readonly sets = new Map<K, Set<V>>()

  /** Items without a key of their own are their own key. */
  constructor(items: readonly V[] = [], keyOf?: (item: V, index: number, items: readonly V[]) => K | undefined) {
    items.forEach((item, i) => this.add(keyOf?.(item, i, items) ?? (item as unknown as K), item))
  }

  get size(): number {
    let size = 0
    for (const set of this.sets.values()) size += set.size
    return size
  }

  add(key: K, value: V): this {
    const set = this.sets.get(key)
    if (set) set.add(value)
    else this.sets.set(key, new Set([value]))
    return this
  }

  has(key: K, value: V): boolean {
    return this.sets.get(key)?.has(value) ?? false
  }

  delete(key: K, value: V): boolean {
    const set = this.sets.get(key)
    if (!set?.delete(value)) return false
    if (set.size === 0) this.sets.delete(key)
    return true
  }

  hasValue(value: V): boolean {
    return [...this.sets.values()].some((set) => set.has(value))
  }

  /** Deletes the value from the first key that holds it. */
  deleteValue(value: V): boolean {
    for (const key of this.sets.keys()) if (this.delete(key, value)) return true
    return false
  }

  hasKey(key: K): boolean {
    return this.sets.has(key)
  }

  /** A copy of the key's values. */
  getKey(key: K): Set<V> {
    return new Set(this.sets.get(key))
  }

  deleteKey(key: K): boolean {
    return this.sets.delete(key)
  }

  *iterateKeyList(): Generator<{ key: K; list: Set<V> }> {
    for (const key of this.sets.keys()) yield { key, list: this.getKey(key) }
  }

  keys(): IterableIterator<K> {
    return this.sets.keys()
  }

  *values(): Generator<V> {
    for (const set of this.sets.values()) yield* set
  }

  *entries(): Generator<[K, V]> {
    for (const [key, set] of this.sets) for (const value of set) yield [key, value]
  }

  forEach(fn: (value: V, key: K, map: this) => void): void {
    for (const [key, value] of this.entries()) fn(value, key, this)
  }

  [Symbol.iterator](): Iterator<V> {
    return this.values()
  }
}
