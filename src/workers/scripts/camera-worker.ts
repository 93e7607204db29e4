/*
 * Answers requests about camera pictures: calibrating again, correcting a photo, and reading a
 * circle code or a print anchor. The calibration grid comes as JSON text and, when moved, goes
 * back in the same form.
 */
import { findPrintAnchor, readCircleCode } from '../algorithms/camera/marks'
import { CELL_PIXELS, correctPhoto, type CalibrationGrid } from '../algorithms/camera/mesh-correction'
import { calibrateAgain } from '../algorithms/camera/second-calibration'
import { WorkerServer } from '../framework/worker-server'

/** The cameras' pictures are as wide as this times their height. */
const ASPECT = 4 / 3

interface Picture {
  width: number
  height: number
}

/** The calibration's text is a record that holds the grid. */
const gridOf = (points: string): CalibrationGrid => JSON.parse(points).points

new WorkerServer({
  secondCalib({ rgbaArr, width, height, points }: Picture & { rgbaArr: Uint8ClampedArray; points: string }) {
    // Without a new grid the answer is `false`, not an error, so the worker lives on.
    const moved = calibrateAgain(rgbaArr, width, height, gridOf(points))
    return moved ? { buffer: rgbaArr, points: JSON.stringify({ points: moved }) } : false
  },
  correctedImage({ rgbaArr, thick, points }: { rgbaArr: Uint8ClampedArray; thick: number; points: string }) {
    const grid = gridOf(points)
    // The request has no size, so it is derived from the four bytes per pixel. With 1,228,800
    // bytes there are 307,200 pixels; divided by 4/3 that is 230,400, whose root gives a height of
    // 480 and then a width of 640.
    const originHeight = Math.round(Math.sqrt(rgbaArr.length / 4 / ASPECT))
    // Points bound the cells, so 11 points in a row make 10 columns, with the centre at 5. A grid
    // without rows throws here and is answered with an error.
    const columns = grid[0].length - 1
    const rows = grid.length - 1
    const buffer = correctPhoto({
      originData: rgbaArr,
      originWidth: rgbaArr.length / 4 / originHeight,
      originHeight,
      destWidth: columns * CELL_PIXELS,
      destHeight: rows * CELL_PIXELS,
      points: grid,
      value: thick,
      cx: columns / 2,
      cy: rows / 2,
    })
    return { buffer }
  },
  identifyCircleCode: ({ rgbArr, width, height }: Picture & { rgbArr: Uint8Array }) => ({
    code: readCircleCode(rgbArr, width, height),
  }),
  printMatchAnchorParam: ({ data, width, height }: Picture & { data: Uint8Array }) => ({
    result: findPrintAnchor(data, width, height),
  }),
})
