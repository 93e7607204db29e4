import type { CameraLens, GridFile } from '@/common/camera-lens'
import { correctPhoto } from '@/workers/algorithms/camera/mesh-correction'
import { calibrateAgain } from '@/workers/algorithms/camera/second-calibration'
import { sharp } from '../../files/sharp'

export interface BedPhotoRequest {
  photo: string
  target: string
  /** Text of the machine's grid file. */
  grid: string
  /** Size of the corrected picture in pixels. */
  size: { width: number; height: number }
  /** Height of the surface over the bed (mm); without it it lies where the grid was measured. */
  thickness?: number
  /** Column and row under the lens; else the grid file or the grid's middle tells them. */
  column?: number
  row?: number
  cellPixels?: number
  lens?: CameraLens
  /** The quality of a JPEG; without it the picture becomes a PNG. */
  quality?: number
}

/** Lays a photo of the bed straight, as seen from above. */
export async function correctBedPhoto(request: BedPhotoRequest): Promise<void> {
  const { photo, target, size, thickness, cellPixels, lens, quality } = request
  const grid = readGrid(request.grid)
  const { data, info } = await loadPhoto(photo)
  const pixels = correctPhoto({
    originData: data,
    originWidth: info.width,
    originHeight: info.height,
    destWidth: size.width,
    destHeight: size.height,
    points: grid.points,
    value: thickness,
    cx: request.column ?? grid.cx ?? (grid.points[0].length - 1) / 2,
    cy: request.row ?? grid.cy ?? (grid.points.length - 1) / 2,
    cellPixels,
    lens,
  })
  const picture = sharp(pixels, { raw: { ...size, channels: 4 } })
  await (quality ? picture.flatten().jpeg({ quality }) : picture.png({ compressionLevel: 1 })).toFile(target)
}

/** Finds the bed's marks again after the camera was pushed; answers the new grid file's text. */
export async function calibrateCamera(photo: string, target: string, gridText: string): Promise<string> {
  const grid = readGrid(gridText)
  const { data, info } = await loadPhoto(photo)
  const pixels = new Uint8ClampedArray(data)
  const points = calibrateAgain(pixels, info.width, info.height, grid.points)
  if (!points) throw new Error("the bed's marks are not found")
  const raw = { width: info.width, height: info.height, channels: 4 } as const
  await sharp(pixels, { raw }).png({ compressionLevel: 1 }).toFile(target)
  return JSON.stringify({ ...grid, points })
}

const loadPhoto = (file: string) => sharp(file).ensureAlpha().raw().toBuffer({ resolveWithObject: true })

export function readGrid(text: string): GridFile {
  const grid = JSON.parse(text) as GridFile | null
  const points = grid?.points
  const isGrid =
    Array.isArray(points) &&
    points.length > 1 &&
    points[0].length > 1 &&
    points.every((row) => row.length === points[0].length && row.every(({ x, y }) => Number.isFinite(x + y)))
  if (!isGrid) throw new Error('the calibration holds no grid')
  return grid!
}
