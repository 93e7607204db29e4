import { readFileSync } from 'node:fs'
import { pointsToPathString } from '@/geometry/path/path-string'
import type { Point } from '@/geometry/points'
import { fitPlane } from '@/workers/algorithms/camera/second-calibration'
import { replaceFile } from '../../files/replace-file'
import { JobError } from '../manifest'
import { readColumns, withSlopes, type SurfacePoint } from './surfaces'

/** Cross-section of a round work piece that lies along x: centre and radius. */
export interface Section extends SurfacePoint {
  r: number
  /** y of the first measured point. */
  from: number
}

/** Steps around a section. */
const STEPS = 120
/** A larger radius is a flat piece (mm). */
const LARGEST_RADIUS = 500
/** Largest distance of a measured point from its circle, as a share of the radius. */
const MOST_DEVIATION = 0.1

interface CylinderFiles {
  /** The measured columns of points. */
  measureJson: string
  /** Written: the whole round surface, section by section, and the sections. */
  surfJson: string
  cylJson: string
}

export async function fitCylinder({ measureJson, surfJson, cylJson }: CylinderFiles): Promise<void> {
  const columns = readColumns(readFileSync(measureJson, 'utf8'), 3)
  const sections = columns.map(fitSection)
  const surface = withSlopes(sections.map(roundLine))
  sections.forEach((section, i) => {
    const measured = columns[i].map(({ y }) => y)
    const first = Math.min(...measured)
    const last = Math.max(...measured)
    // Only where the beam goes does it matter how steep the piece is.
    surface[i].forEach((point, step) => {
      const isBelow = Math.abs(step / STEPS - 0.5) > 0.25
      if (isBelow || point.y < first || point.y > last) point.a = 0
    })
  })
  await replaceFile(surfJson, JSON.stringify(surface))
  await replaceFile(cylJson, JSON.stringify(sections))
}

/** The circle that fits the points best. */
function fitSection(points: readonly SurfacePoint[]): Section {
  const [byY, byZ, rest] = fitPlane(points.map(({ y, z }) => [{ x: y, y: z }, y * y + z * z]))
  const y = byY / 2
  const z = byZ / 2
  const r = Math.sqrt(rest + y * y + z * z)
  // A hollow, too, lies on a circle, but above the beam.
  const isRound = points.every(
    (point) => point.z > z && Math.abs(Math.hypot(point.y - y, point.z - z) - r) < MOST_DEVIATION * r,
  )
  if (!(r < LARGEST_RADIUS && isRound)) throw new JobError('the measured surface is not round')
  return { x: points.reduce((sum, point) => sum + point.x, 0) / points.length, y, z, r, from: points[0].y }
}

/** Once around a section, from its lowest place. */
function roundLine({ x, y, z, r }: Section): SurfacePoint[] {
  return Array.from({ length: STEPS + 1 }, (_, step) => {
    const angle = (step / STEPS) * 2 * Math.PI
    return { x, y: y + r * Math.sin(angle), z: z - r * Math.cos(angle) }
  })
}

interface CylinderViews {
  dst_cyl_file: string
  top_view_file: string
  unfolded_view_file: string
  border_box_file: string
}

/** Draws a round piece from above and unrolled, and the box around the unrolled one, one path each. */
export async function drawCylinder({
  dst_cyl_file,
  top_view_file,
  unfolded_view_file,
  border_box_file,
}: CylinderViews): Promise<void> {
  const sections = JSON.parse(readFileSync(dst_cyl_file, 'utf8')) as Section[]
  const outline = (halfWidth: (r: number) => number): Point[] => [
    ...sections.map(({ x, y, r }) => ({ x, y: y - halfWidth(r) })),
    ...sections.toReversed().map(({ x, y, r }) => ({ x, y: y + halfWidth(r) })),
  ]
  const unfolded = outline((r) => Math.PI * r)
  const left = sections[0].x
  const right = sections[sections.length - 1].x
  const heights = unfolded.map(({ y }) => y)
  const top = Math.min(...heights)
  const bottom = Math.max(...heights)
  const box = [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
  const views: [string, Point[]][] = [
    [top_view_file, outline((r) => r)],
    [unfolded_view_file, unfolded],
    [border_box_file, box],
  ]
  for (const [file, points] of views) {
    const viewBox = [left, top, right - left, bottom - top].join(' ')
    const d = pointsToPathString([points], { digits: 3 })
    await replaceFile(file, `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}"><path d="${d}"/></svg>`)
  }
}
