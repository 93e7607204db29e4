/** Weights of red, green and blue in a grey. */
export const GREY_SHARES: [number, number, number] = [0.3, 0.6, 0.1]

/** Grey of every pixel over white, as whole numbers. */
export function rgbaToGrey(rgba: ArrayLike<number>): Uint8Array {
  const [red, green, blue] = GREY_SHARES
  const grey = new Uint8Array(rgba.length >> 2)
  for (let i = 0, p = 0; i < grey.length; i++, p += 4) {
    const a = rgba[p + 3] / 255
    // In this form white over white stays 255 whatever its opacity; a 254 would be burnt.
    const white = 255 - a * 255
    grey[i] = red * (white + a * rgba[p]) + green * (white + a * rgba[p + 1]) + blue * (white + a * rgba[p + 2])
  }
  return grey
}
