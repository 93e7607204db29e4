import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Point } from '@/geometry'
import { surfaceText, type MeasuredSurface } from '../../job/surfaces'
import type { Host } from '../../machine/host'
import { fitCylinder, type Section } from '../cylinder'
import type { SurfacePoint } from '../probe-grid'

/** A point with the slope of the surface there, in degrees. */
export interface SlopedPoint extends SurfacePoint {
  readonly a: number
}

/** A surface as a grid of points, and the place of the flat design that is burnt on each of them. */
export interface SurfaceGrid {
  readonly lines: readonly (readonly SlopedPoint[])[]
  designAt(line: number, index: number): Point
}

/** Slope from which the head might hit the work (°). */
export const STEEP = 45

export const isSteep = ({ lines }: SurfaceGrid): boolean => lines.some((line) => line.some(({ a }) => a > STEEP))

export async function readSurface(host: Host, mode: string, surface: MeasuredSurface): Promise<SurfaceGrid> {
  if (mode === MODE.CURVE_PROCESS) {
    const lines: SlopedPoint[][] = JSON.parse(await surfaceText(host, surface))
    return { lines, designAt: (line, index) => lines[line][index] }
  }
  const folder = 'cyl_curve/'
  await host.files.emptyAppDirSync(folder)
  await fitCylinder(host, folder, surface.points)
  const read = async (name: string) => JSON.parse(await host.files.readText(folder + name))
  const [lines, sections]: [SlopedPoint[][], Section[]] = [await read('cyl_surf_json.txt'), await read('cyl_json.txt')]
  return { lines, designAt: designAround(lines, sections, surface.useSameArc) }
}

/** The design as it is burnt: it begins where the measured rows do, and is laid around the widest place. */
export function designAround(
  lines: readonly (readonly Point[])[],
  sections: readonly Section[],
  useSameArc?: boolean,
): SurfaceGrid['designAt'] {
  const widest = sections.reduce((a, b) => (b.r > a.r ? b : a))
  const rise = Math.min(Math.max((widest.y - widest.from) / widest.r, -1), 1)
  const top = widest.from + widest.r * Math.asin(rise)
  return (line, index) => {
    // Each line goes once around its section, from the lowest place.
    const angle = Math.PI * (1 - (2 * index) / (lines[line].length - 1))
    return { x: lines[line][index].x, y: top + angle * (useSameArc ? sections[line].r : widest.r) }
  }
}
