/**
 * Makes the area around a point transparent: all that hangs together with it and differs from its colour by less than
 * the tolerance in red, green and blue.
 */
export function floodFillTransparent(
  pixels: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
  tolerance: number,
): void {
  if (x < 0 || y < 0 || x >= width || y >= height) return
  const seed = y * width + x
  const [red, green, blue] = pixels.subarray(4 * seed)
  let stack = new Uint32Array(1024)
  let count = 0

  // Cleared as soon as it is found, so that no pixel waits twice.
  const take = (pixel: number) => {
    if (count === stack.length) {
      const larger = new Uint32Array(2 * count)
      larger.set(stack)
      stack = larger
    }
    pixels[4 * pixel + 3] = 0
    stack[count++] = pixel
  }
  const visit = (pixel: number) => {
    const at = 4 * pixel
    if (
      pixels[at + 3] !== 0 &&
      Math.abs(pixels[at] - red) < tolerance &&
      Math.abs(pixels[at + 1] - green) < tolerance &&
      Math.abs(pixels[at + 2] - blue) < tolerance
    ) {
      take(pixel)
    }
  }

  take(seed)
  while (count > 0) {
    const pixel = stack[--count]
    const column = pixel % width
    if (column > 0) visit(pixel - 1)
    if (column < width - 1) visit(pixel + 1)
    if (pixel >= width) visit(pixel - width)
    if (pixel < width * (height - 1)) visit(pixel + width)
  }
}
