const START = 0xf0
const END = 0xf7

export interface AccessoryReply {
  deviceId: number
  text: string
}

const checksumOf = (bytes: Uint8Array) => bytes.reduce((sum, byte) => sum + byte, 0) & 0x7f

/** Wraps a command for an accessory: its address, the command's bytes, and a checksum between two marks. */
export function frameSubDeviceCommand(payload: ArrayLike<number>): Uint8Array {
  const body = Uint8Array.from(payload)
  return Uint8Array.of(START, ...body, checksumOf(body), END)
}

/** Reads an accessory's frame; null when the bytes are none or arrived damaged. */
export function decodeAccessoryFrame(bytes: Uint8Array): AccessoryReply | null {
  const { length } = bytes
  if (bytes[0] !== START || checksumOf(bytes.subarray(1, length - 2)) !== bytes[length - 2]) return null
  return { deviceId: bytes[1], text: String.fromCharCode(...bytes.subarray(6, length - 2)) }
}

/**
 * Takes the command off the front of a reply. The machines rely on a set of characters, not a prefix: "M99 99" answers
 * "99" to the command "M99", "M999" answers nothing.
 */
export function stripReplyChars(text: string, characters: string): string {
  let start = 0
  while (start < text.length && characters.includes(text[start])) start++
  return text.slice(start).trim()
}
