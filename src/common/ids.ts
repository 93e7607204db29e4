/** Random bytes are cheap by the thousand only. */
const pool = new Uint8Array(4096)
let used = pool.length

const HEX = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))

/** A random UUID. `crypto.randomUUID` is missing where the page is no secure context. */
export function newId(): string {
  if (used === pool.length) {
    crypto.getRandomValues(pool)
    used = 0
  }
  let id = ''
  for (let i = 0; i < 16; i++) {
    let byte = pool[used++]
    if (i === 6) byte = (byte & 0x0f) | 0x40
    if (i === 8) byte = (byte & 0x3f) | 0x80
    if (i === 4 || i === 6 || i === 8 || i === 10) id += '-'
    id += HEX[byte]
  }
  return id
}
