/**
 * Puts web storage and the page's cookies behind one naming rule: prefix plus key in upper case,
 * so keys that differ only in case share an entry. Storage() creates one instance on first use and
 * returns it from then on.
 */
const THIRTY_DAYS = 60 * 60 * 24 * 30

/** Key-value storage with upper-case keys and JSON values. */
export class KeyValueStorage {
  constructor(
    readonly prefixKey = '',
    readonly storage: Pick<globalThis.Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> = localStorage,
  ) {}

  getKey(key: string): string {
    return (this.prefixKey + key).toUpperCase()
  }

  set(key: string, value: unknown): void {
    this.storage.setItem(this.getKey(key), JSON.stringify(value))
  }

  /** The default when nothing readable is stored. */
  get<T = any>(key: string, fallback?: T): T {
    const text = this.storage.getItem(this.getKey(key))
    // An empty text counts as missing, but a stored false, 0 or null is the text "false", "0" or
    // "null" and comes back as that value, not as the fallback.
    if (!text) return fallback as T
    try {
      return JSON.parse(text) as T
    } catch {
      return fallback as T
    }
  }

  remove(key: string): void {
    this.storage.removeItem(this.getKey(key))
  }

  clear(): void {
    // Empties the whole storage, including entries under other prefixes.
    this.storage.clear()
  }

  /** Seconds. */
  setCookie(key: string, value: string | number, maxAge = THIRTY_DAYS): void {
    document.cookie = `${this.getKey(key)}=${value}; Max-Age=${maxAge}`
  }

  getCookie(key: string): string {
    const start = `${this.getKey(key)}=`
    const item = document.cookie.split('; ').find((text) => text.startsWith(start))
    // Cutting by length instead of splitting keeps any "=" inside the value.
    return item?.slice(start.length) ?? ''
  }

  removeCookie(key: string): void {
    // A negative Max-Age makes the browser drop the cookie at once; the value 1 is never kept.
    this.setCookie(key, 1, -1)
  }

  /** Deletes the cookies of everyone, not only the ones set here. */
  clearCookie(): void {
    for (const item of document.cookie.split('; '))
      if (item) document.cookie = `${item.split('=', 1)[0]}=0; expires=Thu, 01 Jan 1970 00:00:00 GMT`
  }
}

let shared: KeyValueStorage | undefined

export const Storage = (): KeyValueStorage => {
  shared ??= new KeyValueStorage()
  return shared
}
