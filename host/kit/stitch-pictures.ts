import { rmSync } from 'node:fs'
import { extname } from 'node:path'
import { renameOver } from '../files/replace-file'
import { sharp } from '../files/sharp'

/** Size of the view of a close-up picture (mm). */
const VIEW = { width: 140, height: 100 }
const PIXELS_PER_MILLIMETRE = 20

interface StitchRequest {
  /** Files of the pictures, row by row; where one is missing its place stays black. */
  rows: string[][]
  target: string
  /** Way of the camera from one picture to the next, across and down (mm). */
  steps: [number, number]
  /** Size of the result against the pictures. */
  ratio: number
}

/** Lays close-up pictures side by side; where they overlap the later one is seen. */
export async function stitchPictures({ rows, target, steps, ratio }: StitchRequest): Promise<void> {
  const scale = PIXELS_PER_MILLIMETRE * ratio
  const [stepX, stepY] = steps.map((step) => Math.round(step * scale))
  const width = Math.round(VIEW.width * scale)
  const height = Math.round(VIEW.height * scale)
  const columns = Math.max(...rows.map((row) => row.length))
  if (!(width > 0 && stepX > 0 && stepY > 0 && columns > 0)) throw new Error('there is nothing to stitch')
  const places = rows.flatMap((row, r) => row.map((file, c) => ({ file, left: c * stepX, top: r * stepY })))
  const tiles = await Promise.all(
    places
      .filter(({ file }) => file)
      .map(async ({ file, left, top }) => ({
        input: await sharp(file).resize(width, height, { fit: 'fill' }).png({ compressionLevel: 1 }).toBuffer(),
        left,
        top,
      })),
  )
  const size = { width: (columns - 1) * stepX + width, height: (rows.length - 1) * stepY + height }
  const unfinished = `${target}.part${extname(target)}`
  try {
    await sharp({ create: { ...size, channels: 3, background: '#000' } })
      .composite(tiles)
      .removeAlpha()
      .toFile(unfinished)
    await renameOver(unfinished, target)
  } finally {
    rmSync(unfinished, { force: true })
  }
}
