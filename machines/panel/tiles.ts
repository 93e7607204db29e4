import type { PictureTile } from '../motion/burn-picture'
import type { Marks } from '../motion/marks'

/** Edge length of a tile as it is sent: two cells make a pixel. */
const SIDE = 128
const RECORD = 8 + SIDE * SIDE

/** The picture's revision, then for each tile that changed since its column, its row and its pixels. */
export function packTiles(picture: Marks, since: number): Uint8Array {
  const tiles = picture.changedSince(since)
  const bytes = new Uint8Array(8 + tiles.length * RECORD)
  const view = new DataView(bytes.buffer)
  view.setFloat64(0, picture.revision, true)
  tiles.forEach((tile, index) => {
    const start = 8 + index * RECORD
    view.setInt32(start, tile.column, true)
    view.setInt32(start + 4, tile.row, true)
    halve(tile, bytes.subarray(start + 8, start + RECORD))
  })
  return bytes
}

/** The strongest of four cells counts, so that fine lines stay. */
function halve({ cells }: PictureTile, pixels: Uint8Array) {
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      const cell = (y << 9) | (x << 1)
      pixels[y * SIDE + x] = Math.max(cells[cell], cells[cell + 1], cells[cell + 256], cells[cell + 257])
    }
}
