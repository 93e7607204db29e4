import type { Point } from '@/geometry/points'
import { findBlobs } from '@/workers/algorithms/match-shapes'
import type { HostContext } from '../bridge/service'
import { findMachineInView, PIXELS_PER_MM, viewOfBed } from './bed-photo'
import { MARK_ARM, MARK_DISTANCE } from './files/calibration-job'

const DONE = 0
const CANCELLED = 1
const RESTART = 2

/** Largest difference between the marks and what was drawn (mm). */
const TOLERANCE = 1

/** Films the bed after the calibration job, and tells where its four marks lie in a photo. */
export async function filmCalibration(context: HostContext, serialNumber: string) {
  const machine = await findMachineInView(context, serialNumber)
  // A desktop has no camera that could be led over a real bed.
  if (!machine) return { code: CANCELLED }
  const view = await viewOfBed(context, machine)
  const { data, info } = await view
    .flatten({ background: '#fff' })
    .toColourspace('srgb')
    // Thin lines are pale when seen from so far.
    .linear(6, -5 * 255)
    .raw()
    .toBuffer({ resolveWithObject: true })
  const marks = findMarks(data, info.width, info.height)
  if (!marks) return { code: RESTART }
  const pointString = marks.map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`).join(';')
  return { code: DONE, pointString, lensPosition: 0, intrinsicPath: '' }
}

/** Crosses in the corners of a square, row by row. */
function findMarks(pixels: Uint8Array, width: number, height: number): Point[] | undefined {
  const near = (length: number, wanted: number) => Math.abs(length / PIXELS_PER_MM - wanted) < TOLERANCE
  const crosses = findBlobs(pixels, width, height, MARK_ARM * PIXELS_PER_MM)
    .filter(({ area, box: [left, top, right, bottom] }) => {
      const isSquare = near(right - left, 2 * MARK_ARM) && near(bottom - top, 2 * MARK_ARM)
      return isSquare && area < ((right - left) * (bottom - top)) / 4
    })
    .map(({ cx: x, cy: y }) => ({ x, y }))
  for (const first of crosses) {
    const marks = [0, 1, 2, 3].map((corner) =>
      crosses.find(
        ({ x, y }) =>
          near(x - first.x, corner % 2 ? MARK_DISTANCE : 0) && near(y - first.y, corner > 1 ? MARK_DISTANCE : 0),
      ),
    )
    if (marks.every((mark) => mark !== undefined)) return marks
  }
  return undefined
}
