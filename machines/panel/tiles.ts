import type { Layer, Marks } from '../motion/marks'

/** Edge length of a tile as it is sent: two cells make a pixel. */
const SIDE = 128
const RECORD = 8 + SIDE * SIDE * 4

/** Weak marks stay visible, strong ones turn to charcoal. Each colour is one number, as pixels lie in memory. */
const burntColours = (weak: number[], strong: number[]) =>
  Uint32Array.from({ length: 256 }, (_, shade) => {
    const depth = (shade / 255) ** 0.6
    const [r, g, b] = weak.map((part, i) => Math.round(part - (part - strong[i]) * depth))
    return (Math.round(255 * (0.4 + 0.6 * depth)) << 24) | (b << 16) | (g << 8) | r
  })
const BURNT = burntColours([146, 88, 40], [26, 16, 12])

/** The picture's revision, then for each tile that changed since its column, its row and its pixels: RGBA. */
export function packTiles(picture: Marks, since: number): Uint8Array {
  const tiles = picture.changedSince(since)
  const bytes = new Uint8Array(8 + tiles.length * RECORD)
  const view = new DataView(bytes.buffer)
  view.setFloat64(0, picture.revision, true)
  tiles.forEach(({ column, row, layers }, index) => {
    const start = 8 + index * RECORD
    view.setInt32(start, column, true)
    view.setInt32(start + 4, row, true)
    const pixels = new Uint8ClampedArray(bytes.buffer, start + 8, RECORD - 8)
    const inks = layers.filter(({ isBurnt }) => !isBurnt)
    const burns = layers.filter(({ isBurnt }) => isBurnt)
    if (inks.length) paintInks(inks, pixels)
    for (const layer of burns) burnCells(layer, pixels)
  })
  return bytes
}

/** Inks take their part of the light that the material gives back. */
function paintInks(inks: Layer[], pixels: Uint8ClampedArray) {
  const light = new Float32Array(SIDE * SIDE * 3).fill(1)
  for (const { colour = [], cells } of inks) {
    const [red, green, blue] = colour.map((part) => (255 - part) / 255 ** 2)
    eachPixel(cells, (pixel, _, shade) => {
      light[pixel * 3] *= 1 - red * shade
      light[pixel * 3 + 1] *= 1 - green * shade
      light[pixel * 3 + 2] *= 1 - blue * shade
    })
  }
  for (let i = 0, p = 0; i < light.length; i += 3, p += 4) {
    const clear = Math.min(light[i], light[i + 1], light[i + 2])
    if (clear === 1) continue
    for (let part = 0; part < 3; part++) pixels[p + part] = (255 * (light[i + part] - clear)) / (1 - clear)
    pixels[p + 3] = 255 * (1 - clear)
  }
}

/** What is burnt covers any ink. */
function burnCells({ cells, colour }: Layer, pixels: Uint8ClampedArray) {
  const colours = colour
    ? burntColours(
        colour,
        colour.map((part) => part * 0.6),
      )
    : BURNT
  const words = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length / 4)
  eachPixel(cells, (pixel, shade) => {
    words[pixel] = colours[shade]
  })
}

/**
 * Calls for each pixel that has a mark in one of its four cells, with the strongest, which keeps fine lines, and the
 * middle of those that have one, which keeps the shade of dots.
 */
function eachPixel(cells: Uint8Array, use: (pixel: number, strongest: number, middle: number) => void) {
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      const cell = (y << 9) | (x << 1)
      const a = cells[cell]
      const b = cells[cell + 1]
      const c = cells[cell + 256]
      const d = cells[cell + 257]
      const sum = a + b + c + d
      if (sum) use(y * SIDE + x, Math.max(a, b, c, d), sum / (+!!a + +!!b + +!!c + +!!d))
    }
}
