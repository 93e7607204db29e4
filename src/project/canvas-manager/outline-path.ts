/*
 * Prepares an outline's points at the wanted distance with the clipper worker, then lets the
 * outline worker make the path. The results are written into the caller's info, which is changed
 * by the call. With an offset of 0 the first step is skipped and the points go on as they are.
 */
import type { Point } from '@/geometry'
import type { OutlineSource } from '@/canvas/tools/outline'
import { WorkerManager } from '@/workers/framework/worker-manager'

/** Offsets are computed on whole numbers. */
const POINT_SCALE = 100

/** One path around elements, at a distance. */
export async function getOutlinePath(
  info: OutlineSource,
  offset: number,
  options?: { addBitmapInner?: boolean },
): Promise<string> {
  const { bitmapData, vectorData } = info
  if (offset !== 0) {
    const { clipperWorker } = WorkerManager
    try {
      if (bitmapData?.pathPointsList) {
        // Units of the shot per canvas pixel: a width of 50 over 200 pixels gives 0.25, and so an
        // offsetScale of 0.0025.
        const ratio = bitmapData.bitmapShot.width / bitmapData.bitmapShot.canvas.width
        bitmapData.extendPoints = await clipperWorker.scaleOffsetPoints({
          pointsList: bitmapData.pathPointsList,
          options: { joinType: 'round', pointScale: POINT_SCALE, offsetScale: ratio / POINT_SCALE, offset } as never,
        })
      }
      if (vectorData) {
        // A copy, since flat contours are added below and the caller's list must not grow.
        const open = [...(vectorData.openPathPointsList ?? [])]
        const closed: Point[][] = []
        // What encloses nothing is a line.
        for (const points of vectorData.closePathPointsList ?? [])
          ((await clipperWorker.area({ points })) === 0 ? open : closed).push(points)
        vectorData.closePathPointsList = closed
        if (open.length)
          vectorData.shapeExtendPoints = await clipperWorker.scaleOffsetPoints({
            pointsList: open,
            options: { endType: 'openRound', pointScale: POINT_SCALE, offsetScale: 1 / POINT_SCALE, offset } as never,
          })
      }
    } finally {
      // Also runs when a computation fails, so the helper does not outlive the call.
      WorkerManager.destroyClipperHelper()
    }
  }
  return WorkerManager.outlineWorker.genOutline(offset, options, { bitmapData, vectorData })
}
