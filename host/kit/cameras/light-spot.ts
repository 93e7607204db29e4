import { BED_LENS, CLOSE_UP_LENS } from '@/common/camera-lens'
import type { Point } from '@/geometry/points'
import { findOnBed } from '@/workers/algorithms/camera/mesh-correction'
import { sharp } from '../../files/sharp'
import { readGrid } from './correct'

/** Least contrast of a spot with the photo (0 to 255), and the largest part of the photo that it covers. */
const LEAST_CONTRAST = 40
const LARGEST_PART = 0.01
/**
 * Largest distance of a spot from the measured places, as a share of the photo's width; farther off it is a reflection.
 */
const FARTHEST = 0.05

interface SpotRequest {
  /** A file, or what it holds. */
  photo: string | Uint8Array
  /** Text of the machine's spot file: for each height where the spot is seen. */
  spots: string
  /** Text of the grid file, when the place on the bed is asked for, too. */
  grid?: string
  isCloseUp?: boolean
}

/** Reads a distance (mm) from where the infrared light meets the surface; nothing when no spot is seen. */
export async function measureSpot(request: SpotRequest): Promise<{ z: number; y?: number } | undefined> {
  const places = readSpots(request.spots)
  const grid = request.grid === undefined ? undefined : readGrid(request.grid)
  const { data, info } = await sharp(request.photo)
    .greyscale()
    .blur(1.5)
    .extractChannel(0)
    .raw()
    .toBuffer({ resolveWithObject: true })
  const spot = findSpot(data, info.width)
  const z = spot && heightAt(places, spot, FARTHEST * info.width)
  if (z === undefined) return undefined
  if (!grid) return { z }
  const { points, cx = (points[0].length - 1) / 2, cy = (points.length - 1) / 2 } = grid
  const lens = request.isCloseUp ? CLOSE_UP_LENS : BED_LENS
  return { z, y: findOnBed({ points, value: z, cx, cy, lens }, spot!).y }
}

/** Centre of the brightest spot. */
function findSpot(grey: Uint8Array, width: number): Point | undefined {
  let brightest = 0
  let sum = 0
  for (let i = 0; i < grey.length; i++) {
    sum += grey[i]
    if (grey[i] > grey[brightest]) brightest = i
  }
  const usual = sum / grey.length
  if (grey[brightest] - usual < LEAST_CONTRAST) return undefined
  const edge = (grey[brightest] + usual) / 2
  const seen = new Set([brightest])
  // Plain numbers: in an object, V8 14.6 (Node 26) may go on with the sums of an earlier call.
  let sumX = 0
  let sumY = 0
  let weights = 0
  for (const i of seen) {
    if (seen.size > LARGEST_PART * grey.length) return undefined
    const x = i % width
    const y = Math.floor(i / width)
    const weight = grey[i] - edge
    sumX += x * weight
    sumY += y * weight
    weights += weight
    if (x > 0 && grey[i - 1] > edge) seen.add(i - 1)
    if (x < width - 1 && grey[i + 1] > edge) seen.add(i + 1)
    if (grey[i - width] > edge) seen.add(i - width)
    if (grey[i + width] > edge) seen.add(i + width)
  }
  return { x: sumX / weights, y: sumY / weights }
}

type Spot = [height: number, x: number, y: number]

/** Lines "height x y", or a JSON list of such triples. */
function readSpots(text: string): Spot[] {
  const spots: number[][] = text.trimStart().startsWith('[')
    ? JSON.parse(text)
    : text
        .split('\n')
        .filter((line) => line.trim())
        .map((line) => line.trim().split(/\s+/).map(Number))
  if (spots.length < 2 || !spots.every((spot) => spot.length === 3 && spot.every(Number.isFinite)))
    throw new Error('the spot file holds no heights')
  return (spots as Spot[]).sort(([a], [b]) => a - b)
}

/** Height at the nearest point of the line through all measured places. */
function heightAt(spots: Spot[], { x, y }: Point, farthest: number): number | undefined {
  let height: number | undefined
  for (let i = 1; i < spots.length; i++) {
    const [low, fromX, fromY] = spots[i - 1]
    const [high, toX, toY] = spots[i]
    const dx = toX - fromX
    const dy = toY - fromY
    const along = ((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy || 1)
    const part = Math.min(Math.max(along, 0), 1)
    const distance = Math.hypot(fromX + part * dx - x, fromY + part * dy - y)
    if (distance > farthest) continue
    farthest = distance
    height = low + part * (high - low)
  }
  return height
}
