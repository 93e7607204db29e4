/** First bytes of a binary drawing. */
const START = /^\w+ Binary DXF\r\n\x1a\0/
const START_LENGTH = 22

type Kind = 'text' | 'bytes' | 'flag' | 'short' | 'long' | 'huge' | 'real'

/** Kinds of values, each for the codes below its number. */
const KINDS: readonly [end: number, kind: Kind][] = [
  [10, 'text'],
  [60, 'real'],
  [90, 'short'],
  [100, 'long'],
  [110, 'text'],
  [150, 'real'],
  [170, 'huge'],
  [180, 'short'],
  [240, 'real'],
  [290, 'short'],
  [300, 'flag'],
  [310, 'text'],
  [320, 'bytes'],
  [370, 'text'],
  [390, 'short'],
  [400, 'text'],
  [410, 'short'],
  [420, 'text'],
  [430, 'long'],
  [440, 'text'],
  [460, 'long'],
  [470, 'real'],
  [1004, 'text'],
  [1005, 'bytes'],
  [1010, 'text'],
  [1060, 'real'],
  [1071, 'short'],
  [1072, 'long'],
]

/** The same drawing as a text, with each code and each value on a line; nothing when it is a text already. */
export function writeBinaryAsText(buffer: ArrayBuffer): string | undefined {
  const decoder = new TextDecoder('latin1')
  if (!START.test(decoder.decode(buffer.slice(0, START_LENGTH)))) return undefined
  const view = new DataView(buffer)
  const bytes = new Uint8Array(buffer)
  let at = START_LENGTH
  /** Goes on by so many bytes, and answers where they begin. */
  const skip = (length: number) => {
    const start = at
    at += length
    return start
  }
  // The first code is 0. Old drawings have one byte for it, and right after it the name of what begins.
  const isOld = bytes[at + 1] !== 0
  const readCode = () => {
    const isShort = isOld && bytes[at] !== 255
    if (isShort) return bytes[skip(1)]
    if (isOld) skip(1)
    return view.getUint16(skip(2), true)
  }
  const read: Record<Kind, () => unknown> = {
    text: () => {
      const end = bytes.indexOf(0, at)
      if (end < 0) throw new RangeError('The text has no end')
      return decoder.decode(bytes.subarray(skip(end + 1 - at), end))
    },
    bytes: () => void skip(1 + bytes[at]),
    flag: () => bytes[skip(1)],
    short: () => view.getInt16(skip(2), true),
    long: () => view.getInt32(skip(4), true),
    huge: () => view.getBigInt64(skip(8), true),
    real: () => view.getFloat64(skip(8), true),
  }
  const lines: unknown[] = []
  try {
    while (at < bytes.length) {
      const code = readCode()
      const [, kind] = KINDS.find(([end]) => code < end)!
      lines.push(code, read[kind]() ?? '')
    }
  } catch {
    // A drawing that was cut off holds what stands before.
  }
  return lines.join('\n')
}
