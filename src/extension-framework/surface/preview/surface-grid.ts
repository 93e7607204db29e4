import { PROCESSING_MODE as MODE } from '@/common/enums'
import type { Point } from '@/geometry'
import { surfaceText, type MeasuredSurface } from '../../job/surfaces'
import type { App } from '../../machine/app'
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
export const STEEPEST_DEGREES = 45

export const isSteep = ({ lines }: SurfaceGrid): boolean =>
  lines.some((line) => line.some(({ a }) => a > STEEPEST_DEGREES))

export async function readSurface(app: App, mode: string, surface: MeasuredSurface): Promise<SurfaceGrid> {
  if (mode === MODE.CURVE_PROCESS) {
    const lines: SlopedPoint[][] = JSON.parse(await surfaceText(app, surface))
    return { lines, designAt: (line, index) => lines[line][index] }
  }
  const folder = 'cyl_curve/'
  await app.files.emptyAppDirSync(folder)
  await fitCylinder(app, folder, surface.points)
  const read = async (name: string) => JSON.parse(await app.files.readText(folder + name))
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
