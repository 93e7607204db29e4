import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import { loadGrey, type GreyPicture } from './scan-frame'

interface SliceRequest {
  picture: string
  folder: string
  /** The layers are called by it and by their numbers, from 1 on. */
  id: string
  count: number
}

/** Cuts a picture of depths, black ones deepest, into the layers that are burnt away one after another. */
export async function slicePicture({ picture, folder, id, count }: SliceRequest): Promise<void> {
  if (!(Number.isInteger(count) && count > 0)) throw new Error(`${count} is no number of layers`)
  const depths = await loadGrey(picture)
  mkdirSync(folder, { recursive: true })
  for (let layer = 1; layer <= count; layer++) {
    const isWhite = Uint8Array.from({ length: 256 }, (_, grey) => Number((255 - grey) * count < 255 * layer))
    writeFileSync(join(folder, `${id}-${layer}.png`), blackAndWhitePng(depths, isWhite))
  }
}

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

/** One bit for a pixel: hundreds of layers would take the image library several times as long. */
function blackAndWhitePng({ pixels, width, height }: GreyPicture, isWhite: Uint8Array): Buffer {
  const rowLength = 1 + Math.ceil(width / 8)
  const rows = new Uint8Array(rowLength * height)
  for (let row = 0, pixel = 0; row < height; row++)
    for (let column = 0, at = row * rowLength + 1; column < width; column++, pixel++)
      rows[at + (column >> 3)] |= isWhite[pixels[pixel]] << (7 - (column & 7))
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  header[8] = 1
  return Buffer.concat([
    SIGNATURE,
    pngChunk('IHDR', header),
    pngChunk('IDAT', deflateSync(rows, { level: 1 })),
    pngChunk('IEND', Buffer.alloc(0)),
  ])
}

function pngChunk(name: string, content: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(name), content])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(content.length)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}
