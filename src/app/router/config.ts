/** The query value that carries a page's key. */
export const PAGE_KEY = 'stack-key'

export const Config = {
  componentName: 'ViewPageStack',
  keyName: PAGE_KEY,
  pushName: 'push',
  goName: 'go',
  replaceName: 'replace',
  backName: 'back',
  forwardName: 'forward',
} as const

const LETTERS = 'abcdefghijklmnopqrstuvwxyz0123456789'

const given = new Set<string>()

export function newPageKey(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(8))
  const key = Array.from(bytes, (byte) => LETTERS[byte % LETTERS.length]).join('')
  given.add(key)
  return key
}

/** Whether the page of this key is older than the application, which was loaded anew since. */
export const isFromBefore = (key: unknown): boolean => typeof key === 'string' && !given.has(key)
