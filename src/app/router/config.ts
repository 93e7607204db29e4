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

export const newPageKey = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => LETTERS[byte % LETTERS.length]).join('')
