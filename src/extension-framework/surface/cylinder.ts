import type { App } from '../machine/app'
import { columnsText, type ProbePoint, type SurfacePoint } from './probe-grid'

/** Cross-section of a round piece that lies along x: centre and radius, and y of the first measured point. */
export interface Section extends SurfacePoint {
  readonly r: number
  readonly from: number
}

/** Fits a round piece to measured points. Leaves its sections and its whole surface in the folder. */
export async function fitCylinder(
  { files, kit }: Pick<App, 'files' | 'kit'>,
  folder: string,
  points: readonly ProbePoint[],
): Promise<void> {
  const [measureJson, surfJson, cylJson] = ['measure.txt', 'cyl_surf_json.txt', 'cyl_json.txt'].map((name) =>
    files.getPath(folder + name),
  )
  await files.write(measureJson, columnsText(points))
  const { code, msg } = await kit.qcmHandle('GenCylSurfaceSync', { measureJson, surfJson, cylJson })
  if (code) throw new Error(msg)
}
