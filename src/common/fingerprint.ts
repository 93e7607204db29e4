/** Stands for a long text where only a change matters: 64 bits, against chance and not against malice. */
export function fingerprint(text: string): string {
  let a = text.length
  let b = 0x9e3779b9
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i)
    a = Math.imul(a ^ code, 0x9e3779b1)
    b = Math.imul(b ^ code, 0x5f356495)
    // What the products carry to the top comes back down.
    a ^= a >>> 15
    b ^= b >>> 13
  }
  return `${a}:${b}`
}
