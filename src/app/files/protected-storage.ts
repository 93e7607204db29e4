/*
 * Encrypts JSON values with AES-GCM and stores each beside the IV it was encrypted with, in one
 * IndexedDB store, while the single key they share lies in another. Both methods open the database
 * for one call and close it again even when a step fails. Without crypto.subtle both use the same
 * map in memory.
 */
import { openDB, type DBSchema } from 'idb'

interface Secrets extends DBSchema {
  keys: { key: string; value: CryptoKey }
  secrets: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } }
}

const KEY = 'main'
const openDatabase = () =>
  openDB<Secrets>('lathmere-protected', 1, {
    upgrade(database) {
      database.createObjectStore('keys')
      database.createObjectStore('secrets')
    },
  })

const inMemory = new Map<string, unknown>()

/**
 * Keeps passwords encrypted, by a key that the browser uses but never gives out. A page that may not encrypt remembers
 * them until it is closed, and writes nothing.
 */
export const protectedStorage = {
  async get<T>(name: string): Promise<T | undefined> {
    if (!crypto.subtle) return inMemory.get(name) as T | undefined
    const database = await openDatabase()
    try {
      const [key, secret] = await Promise.all([database.get('keys', KEY), database.get('secrets', name)])
      if (!key || !secret) return undefined
      const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: secret.iv }, key, secret.data)
      return JSON.parse(new TextDecoder().decode(text))
    } finally {
      database.close()
    }
  },

  async set(name: string, value: unknown): Promise<void> {
    if (!crypto.subtle) return void inMemory.set(name, value)
    // Made before the transaction opens: IndexedDB commits a transaction that has no request
    // pending, so waiting for a key inside it would end it too early.
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
    const database = await openDatabase()
    try {
      const keys = database.transaction('keys', 'readwrite')
      // Looking up and storing in one readwrite transaction makes two tabs agree on a key: the
      // later one finds the first key and drops its own.
      const key = (await keys.store.get(KEY)) ?? fresh
      if (key === fresh) await keys.store.put(key, KEY)
      await keys.done
      // AES-GCM must not use an IV twice with the same key, so each write draws a new one, even
      // under an old name.
      const iv = crypto.getRandomValues(new Uint8Array(12))
      const text = new TextEncoder().encode(JSON.stringify(value))
      await database.put('secrets', { iv, data: await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, text) }, name)
    } finally {
      database.close()
    }
  },
}
