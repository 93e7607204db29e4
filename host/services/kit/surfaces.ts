import type { KitMethods } from '@/common/kit-calls'
import { planned, type Kit } from './kit'

/** Measured points in, surfaces and their views out. */
export function surfaceMethods({ processes, paths }: Kit) {
  return {
    GenSurfaceSync: (request) => planned(async () => ({ ResultJson: await processes.run('surfaceGrid', request) })),
    GenCylSurfaceSync: ({ measureJson, surfJson, cylJson }) =>
      planned(() =>
        processes.run('fitCylinder', {
          measureJson: paths.read(measureJson),
          surfJson: paths.write(surfJson),
          cylJson: paths.write(cylJson),
        }),
      ),
    GenerateUnfoldedViewSync: ({ dst_cyl_file, top_view_file, unfolded_view_file, border_box_file }) =>
      planned(() =>
        processes.run('drawCylinder', {
          dst_cyl_file: paths.read(dst_cyl_file),
          top_view_file: paths.write(top_view_file),
          unfolded_view_file: paths.write(unfolded_view_file),
          border_box_file: paths.write(border_box_file),
        }),
      ),
  } satisfies Partial<KitMethods>
}
