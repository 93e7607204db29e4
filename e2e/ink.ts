import type { CellBox } from '../machines/motion/burn-picture'
import sharp from 'sharp'

/** The squares of a millimetre that hold anything, of a picture with ten pixels a millimetre, from its first ink on. */
export async function inkOf(picture: Buffer): Promise<Set<string>> {
  const { data, info } = await sharp(picture)
    .flatten({ background: '#fff' })
    .extractChannel(0)
    .raw()
    .toBuffer({ resolveWithObject: true })
  const pixels: [x: number, y: number][] = []
  data.forEach((shade, i) => shade < 250 && pixels.push([i % info.width, Math.floor(i / info.width)]))
  const [left, top] = [0, 1].map((axis) => pixels.reduce((least, pixel) => Math.min(least, pixel[axis]), Infinity))
  return new Set(pixels.map(([x, y]) => `${Math.floor((x - left) / 10)} ${Math.floor((y - top) / 10)}`))
}

/** The squares of one picture that have nothing beside them in the other. */
export const missingIn = (other: Set<string>, ink: Set<string>): string[] =>
  [...ink].filter((square) => {
    const [x, y] = square.split(' ').map(Number)
    return ![-1, 0, 1].some((dx) => [-1, 0, 1].some((dy) => other.has(`${x + dx} ${y + dy}`)))
  })

/** What is burnt on a machine's bed: every cell is marked or bare. */
export async function readBed({ panel }: { panel: string }) {
  const picture = await (await fetch(new URL('picture.png', panel))).arrayBuffer()
  const { data, info } = await sharp(picture).greyscale().raw().toBuffer({ resolveWithObject: true })
  const colours = await sharp(picture).removeAlpha().raw().toBuffer()
  return {
    /** "red,green,blue" of a cell. */
    colourAt: (column: number, row: number) =>
      colours.subarray((row * info.width + column) * 3, (row * info.width + column) * 3 + 3).join(),
    read({ left, top, right, bottom }: CellBox) {
      const width = right - left
      return Uint8Array.from({ length: width * (bottom - top) }, (_, i) =>
        data[(top + Math.floor(i / width)) * info.width + left + (i % width)] < 255 ? 255 : 0,
      )
    },
  }
}
