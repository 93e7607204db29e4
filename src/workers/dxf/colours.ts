const BLACK = 0x000000
const WHITE = 0xffffff
/** The first ones, and the greys after the wheel. */
const NAMED: Record<number, number> = {
  1: 0xff0000,
  2: 0xffff00,
  3: 0x00ff00,
  4: 0x00ffff,
  5: 0x0000ff,
  6: 0xff00ff,
  7: WHITE,
  8: 0x808080,
  9: 0xc0c0c0,
  250: 0x333333,
  251: 0x5b5b5b,
  252: 0x848484,
  253: 0xadadad,
  254: 0xd6d6d6,
  255: WHITE,
}
const SHADES = [255, 204, 153, 127, 76]

/** The colour of a number in drawings: ten of each hue, from light to dark, every other one mixed with white. */
export function numberedColour(number: number): number {
  if (!(number >= 10 && number < 250)) return NAMED[number] ?? BLACK
  const hue = Math.floor(number / 10 - 1) / 4
  const channel = (shift: number) => {
    const place = (shift + hue) % 6
    const share = 1 - Math.max(0, Math.min(1, place, 4 - place))
    return Math.floor(SHADES[Math.floor((number % 10) / 2)] * (number % 2 ? (share + 1) / 2 : share))
  }
  return (channel(5) << 16) + (channel(3) << 8) + channel(1)
}

/** White is what stands out from a black sheet. */
export const writeColour = (colour: number): string =>
  `#${(colour === WHITE ? BLACK : colour).toString(16).padStart(6, '0')}`
