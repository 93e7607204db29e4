/** Grey of every pixel over white, as whole numbers. */
export function rgbaToGrey(rgba: ArrayLike<number>): Uint8Array {
  const grey = new Uint8Array(rgba.length >> 2)
  for (let i = 0, p = 0; i < grey.length; i++, p += 4) {
    const a = rgba[p + 3] / 255
    const white = (1 - a) * 255
    grey[i] = 0.3 * (white + a * rgba[p]) + 0.6 * (white + a * rgba[p + 1]) + 0.1 * (white + a * rgba[p + 2])
  }
  return grey
}
