import { CYL_CURVE_VIEW_FILES } from '@/common/enums'
import type { Host } from '../machine/host'

/** A point that the machine has measured, in millimetres. */
export interface MeasuredPoint {
  x: number
  y: number
  z: number
  colIndex: number
}
type Point = Omit<MeasuredPoint, 'colIndex'>

export interface Surface {
  points: Point[]
  range: { col: number; row: number }
}

/** Under the data folder: the surface of the last measurement, from where jobs take it. */
export const SURFACE_FILE = 'curve/surface.txt'
export const CYLINDER_FILE = 'cyl_curve/cyl_json.txt'

function columnsOf(points: MeasuredPoint[]): Point[][] {
  const columns: Point[][] = []
  for (const { x, y, z, colIndex } of points) (columns[colIndex] ??= []).push({ x, y, z })
  return columns
}

/** The grid's points from its last corner to its first, as the preview takes them. */
const backwards = (grid: Point[][]): Point[] => grid.toReversed().flatMap((row) => row.toReversed())

/** Turns measured points into the surfaces on which curved jobs are burnt. */
export class Surfaces {
  constructor(private readonly host: Pick<Host, 'files' | 'kit'>) {}

  async genSurface(request: { densityPoints: MeasuredPoint[]; tension: number; smoothness: number }): Promise<Surface> {
    const { files, kit } = this.host
    await files.emptyAppDirSync('curve')
    const size = request.smoothness * 20
    const reply = await kit.qcmHandle('GenSurfaceSync', {
      measureJson: JSON.stringify(columnsOf(request.densityPoints)),
      divX: size,
      divY: size,
      tension: request.tension / 10,
    })
    if (!reply?.ResultJson) throw new Error('no surface was found in the measured points')
    await files.write(SURFACE_FILE, reply.ResultJson)
    return { points: backwards(JSON.parse(reply.ResultJson)), range: { col: size, row: size } }
  }

  async genCylSurfaceSync({ densityPoints }: { densityPoints: MeasuredPoint[] }): Promise<Surface> {
    const { files, kit } = this.host
    const [measureJson, surfJson, cylJson] = [
      'cyl_curve/measure.txt',
      'cyl_curve/cyl_surf_json.txt',
      CYLINDER_FILE,
    ].map(files.getPath)
    await files.emptyAppDirSync('cyl_curve')
    await files.write(measureJson, JSON.stringify(columnsOf(densityPoints)))
    await kit.qcmHandle('GenCylSurfaceSync', { measureJson, surfJson, cylJson })
    const grid: Point[][] = JSON.parse(await files.read2Str(surfJson))
    await this.genUnfoldedViewSync()
    return { points: backwards(grid), range: { col: grid[0].length, row: grid.length } }
  }

  async genUnfoldedViewSync(): Promise<void> {
    const { files, kit } = this.host
    const [top_view_file, unfolded_view_file, border_box_file] = CYL_CURVE_VIEW_FILES.map(files.getPath)
    await kit.qcmHandle('GenerateUnfoldedViewSync', {
      dst_cyl_file: files.getPath(CYLINDER_FILE),
      top_view_file,
      unfolded_view_file,
      border_box_file,
    })
  }
}
