export const isNumberPart = (code: number) =>
  (code >= 0x30 && code <= 0x39) || code === 0x2e || code === 0x2d || code === 0x2b

/** Reads a plain decimal number in place, since a photo's program holds millions of them. */
export function readNumber(text: string, start: number, end: number): number {
  let value = 0
  let scale = 0
  let sign = 1
  for (let index = start; index < end; index++) {
    const code = text.charCodeAt(index)
    if (code === 0x2d) sign = -1
    else if (code === 0x2e) scale = 1
    else if (code !== 0x2b) {
      value = value * 10 + code - 0x30
      scale *= 10
    }
  }
  return start === end ? NaN : (sign * value) / (scale || 1)
}
