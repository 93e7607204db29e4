import { toFixedNumber } from '@lathmere/common'
import { BLADE_BASE } from './blade'
import { MARKING } from './config'

// The machine stores these as they are. They count from the far corner: places are negative.

/** Rows of the blade's test, and cells in each. */
export const TEST_ROWS = 10
export const TEST_COLUMNS = 5
/** Place of the blade's axis for the first cell, and its way to the next depth (mm). */
const SHALLOWEST_CUT = -1.9
const DEPTH_STEP = 0.1

const NEXT_CELL = `G91 X-2.5
`
const NEXT_ROW = `
G0 X-230.0
G91 Y-5.0
`

/** Program that cuts one cell, a little deeper than the one before, and goes on to the next. */
function testCell(index: number): string {
  const isLastInRow = index % TEST_COLUMNS === TEST_COLUMNS - 1
  return `G0 V${toFixedNumber(SHALLOWEST_CUT + index * DEPTH_STEP, 1)}
G91 X-10.0
G0 V-5
${isLastInRow ? NEXT_ROW : NEXT_CELL}
`
}

const cellsBeforeLast = Array.from({ length: TEST_ROWS * TEST_COLUMNS - 1 }, (_, index) => testCell(index)).join('')

/**
 * Short lines of growing depth: the user names the first that is cut through. After the last one follows a square,
 * which shows where the test ends.
 */
export const BLADE_TEST = `M140 S0
G0 V-5.0
M3 S0
G0 F12000
G1 F12000
G90
G0 X-230.0Y-170.0

${cellsBeforeLast}G0 V3.0
G91 X-10.0

G0 V-5
G91 X-5
G0 V3.0
G91 X-5
G91 Y-5
G91 X5
G91 Y5
G0 V3.0

M6
`

/** The blade's base that suits the cell which the user has named. */
export const bladeBaseOf = (index: number): number => toFixedNumber(BLADE_BASE + 3 - index * DEPTH_STEP, 2)

/** Lines that are drawn in two halves, from opposite sides: they meet where the axes have no play. */
export const BACKLASH_TEST = `M140 S0
G0 Z-14
M34 S0
M3 S0
M19 S1
M17 P0.8
M18 S0
G0 F10000
M104 S1
M32 P20
M33 P20
M3 S800
G1 F4000
G0 X-240 Y-200
G0 F4000
M141
G4 P0.5
G1 X-250 Y-200

G0 X-250 Y-210
G1 X-240 Y-210

G0 X-240 Y-220
G1 X-250 Y-220

G0 X-260 Y-250
G0 X-260 Y-220
G1 X-250 Y-220

G0 X-250 Y-210
G1 X-260 Y-210

G0 X-260 Y-200
G1 X-250 Y-200

G0 X-400 Y-100

G0 X-230 Y-200
G1 X-230 Y-210

G0 X-220 Y-210
G1 X-220 Y-200

G0 X-210 Y-200
G1 X-210 Y-210

G0 X-10 Y-220
G0 X-210 Y-220
G1 X-210 Y-210

G0 X-220 Y-210
G1 X-220 Y-220

G0 X-230 Y-220
G1 X-230 Y-210

M3 S0
G4 P0.1
M34 S0
G0 F10000
M6 P1
`

/** Radius of the marks that the camera looks for, and space between the lines that fill them (mm). */
const MARK_RADIUS = 1.5
const MARK_LINE = 0.1
export const MARKS = [100, 200].flatMap((y) => [100, 200, 300].map((x) => ({ x, y })))

/** Program that fills a round mark with lines. */
function filledMark({ x, y }: { x: number; y: number }): string {
  const count = Math.round((2 * MARK_RADIUS) / MARK_LINE)
  let program = ''
  for (let i = 1; i < count; i++) {
    const down = i * MARK_LINE - MARK_RADIUS
    // The lines run there and back.
    const half = Math.sqrt(MARK_RADIUS ** 2 - down ** 2) * (i % 2 ? 1 : -1)
    const at = (place: number) => toFixedNumber(-place, 2)
    program += `G0 X${at(x - half)} Y${at(y + down)}
G1 X${at(x + half)}
`
  }
  return program
}

/** Marks on the bed, by which the camera's picture is laid straight; nothing for a laser whose power does not suit. */
export function cameraMarks(watts: number): string | undefined {
  const marking = MARKING[watts]
  if (!marking) return undefined
  return `M140 S0
G0 Z-14
standard
M4 S0
M19 S1
M18 S0
G4 P0.1
M104 S0
G0 F15000
G1 F${marking.speed}
G1 S${marking.power}
M141
G4 P0.5
${MARKS.map(filledMark).join('')}M3 S0
G0 F10000
M6 P1
`
}
