import { CYL_CURVE_VIEW_FILES } from '@/common/enums'
import type { DeviceContext } from '../core/host-types'
import type { DeviceExt } from '../core/device-ext'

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
  constructor(private readonly ext: DeviceExt) {}

  private get kit(): DeviceContext['qcm'] {
    return this.ext.deviceContext.qcm
  }

  private full(name: string): string {
    return `${this.ext.deviceContext.appDataPath}/${name}`
  }

  async genSurface(request: { densityPoints: MeasuredPoint[]; tension: number; smoothness: number }): Promise<Surface> {
    const { ext } = this
    await ext.util.clearDirectory(this.full('curve'))
    const size = request.smoothness * 20
    const reply = await this.kit.qcmHandle('GenSurfaceSync', {
      measureJson: JSON.stringify(columnsOf(request.densityPoints)),
      divX: size,
      divY: size,
      tension: request.tension / 10,
    })
    if (!reply?.ResultJson) throw new Error('no surface was found in the measured points')
    await ext.fileHelper.writeData(this.full(SURFACE_FILE), reply.ResultJson)
    return { points: backwards(JSON.parse(reply.ResultJson)), range: { col: size, row: size } }
  }

  async genCylSurfaceSync({ densityPoints }: { densityPoints: MeasuredPoint[] }): Promise<Surface> {
    const { ext } = this
    const [measureJson, surfJson, cylJson] = [
      'cyl_curve/measure.txt',
      'cyl_curve/cyl_surf_json.txt',
      CYLINDER_FILE,
    ].map((name) => this.full(name))
    await ext.util.clearDirectory(this.full('cyl_curve'))
    await ext.fileHelper.writeData(measureJson, JSON.stringify(columnsOf(densityPoints)))
    await this.kit.qcmHandle('GenCylSurfaceSync', { measureJson, surfJson, cylJson })
    const grid: Point[][] = JSON.parse(await ext.fileHelper.read2Str(surfJson))
    await this.genUnfoldedViewSync()
    return { points: backwards(grid), range: { col: grid[0].length, row: grid.length } }
  }

  async genUnfoldedViewSync(): Promise<void> {
    const [top_view_file, unfolded_view_file, border_box_file] = CYL_CURVE_VIEW_FILES.map((name) => this.full(name))
    await this.kit.qcmHandle('GenerateUnfoldedViewSync', {
      dst_cyl_file: this.full(CYLINDER_FILE),
      top_view_file,
      unfolded_view_file,
      border_box_file,
    })
    await this.ext.curve?.updateCylCurveMeasureData()
  }
}
