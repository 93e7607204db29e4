import { inkRowLength, INKS, packDotFile } from '@lathmere/common'
import type { App } from '@lathmere/framework'
import { strToU8, zipSync } from 'fflate'
import { calibratedHead } from '../head-records'
import { wattsOf } from '../heads'
import { STATION } from './ink'

/** Place of the red cross once a mark is made (mm): over a mark that was made where it should be. */
export const MARK = { x: 40, y: 40 }

/** Power for marks in tenths of a percent, by the laser's watts; and their speed (mm/min). */
const MARKING_POWER: Readonly<Record<number, number | undefined>> = { 5: 1000, 10: 800, 20: 500 }
const MARKING_SPEED = 6000

/** Burns a cross at `MARK` with a laser that works 29 mm beside the axes. */
function laserMark(active: number, distance: number): string {
  const power = MARKING_POWER[wattsOf(active)] ?? MARKING_POWER[10]
  const burning = `S${power}F${MARKING_SPEED}`
  const program = `# NL2 HEAD
G90
G0 F9600
M4 S1000
M17 S1
M19 S1
M18 S0
M15 S1
M204 V0

G0 X11.000 Y20.000
G0 Z${distance}
G1 X11.000 Y60.000${burning}
G0 X31.000 Y40.000
G1 X-9.000 Y40.000${burning}

# NL2 TAIL
G90
G0 S0
M3 S0
G0 Z0
G0 X${MARK.x} Y${MARK.y}
G0 F10000
G1 F10000
G4 P0.1
M109 S0
M6
`
  return program.replaceAll('\n', '\r\n')
}

/** Stripes of the ink head's print, which follow each other towards the far edge (mm on the axes). */
const STRIPES = { count: 9, left: 30, width: 24.08, height: 3.615, nearest: 46.385 }
const topOf = (stripe: number) => STRIPES.nearest - stripe * STRIPES.height
/** Distance by which the head is lifted between the stripes (mm). */
const STRIPE_LIFT = 3

function inkStripe(stripe: number, distance: number): string {
  const { left, width } = STRIPES
  const top = topOf(stripe).toFixed(3)
  return `#num:${stripe}
M450 S7
M450 S3 D${stripe}.mbd
G0 X${left.toFixed(3)} Y${top} F14400
G0 Z${distance} F8400
M450 S5
G0 X${(left + width).toFixed(3)} Y${top} F14400
G0 Z${distance - STRIPE_LIFT} F8400
#---------1---------

`
}

/** Prints the nine files of `inkDots`. */
function inkMark(distance: number): string {
  const { spit_x: x, spit_y: y, spit_z: z } = STATION
  const stripes = Array.from({ length: STRIPES.count }, (_, stripe) => inkStripe(stripe, distance))
  return `G90
G0 Z0
M4 S0
M19 S1
M18 S0
M204 V0
M313 S1
M450 S7

G0 F14400
G0 X${x} Y${y} F14400
G0 Z${z} F8400
M450 S1
M450 S9T2
G0 Z0 F8400

#start

${stripes.join('')}
G90
G0 S0
M3 S0
G0 Z0
G0 X${MARK.x} Y${MARK.y}
G0 F10000
G1 F10000
M109 S0
M6
`
}

/** Printed cross: its place, and the length and thickness of its arms (mm). */
const CROSS = { x: STRIPES.left + 10, y: MARK.y, arm: 9.5, line: 0.3 }
/** Distance between printed dots (mm). */
const PITCH = { x: 25.4 / 635, y: 25.4 / 1212 }

/** Dots of one stripe of a black cross. */
function inkDots(stripe: number): Uint8Array<ArrayBuffer> {
  const columns = Math.floor(STRIPES.width / PITCH.x)
  const rows = Math.round(STRIPES.height / PITCH.y)
  const length = inkRowLength(columns)
  const bits = new Uint8Array(rows * INKS.length * length)
  const isBetween = (value: number, reach: number) => Math.abs(value) <= reach
  for (let row = 0; row < rows; row++) {
    const y = topOf(stripe) + (row + 0.5) * PITCH.y - CROSS.y
    if (!isBetween(y, CROSS.arm)) continue
    const reach = isBetween(y, CROSS.line / 2) ? CROSS.arm : CROSS.line / 2
    const start = (row * INKS.length + INKS.indexOf('black')) * length
    for (let column = 0; column < columns; column++)
      if (isBetween(STRIPES.left + (column + 0.5) * PITCH.x - CROSS.x, reach))
        bits[start + (column >> 3)] |= 0x80 >> (column & 7)
  }
  const place = { pitchX: PITCH.x, pitchY: PITCH.y, left: PITCH.x / 2, top: PITCH.y / 2 }
  return packDotFile({ columns, rows, ...place, bits })
}

const FOLDER = 'task/head-calibration/'

/** Writes what makes the mark from this distance to the material, and answers its path. */
export async function writeMark({ files }: Pick<App, 'files'>, active: number, distance: number): Promise<string> {
  if (calibratedHead(active) === 'laser') {
    const program = `${FOLDER}gcode.txt`
    await files.write(program, laserMark(active, distance))
    return program
  }
  const dots = Array.from({ length: STRIPES.count }, (_, stripe) => [`${stripe}.mbd`, inkDots(stripe)])
  const entries = { 'print_gcode.txt': strToU8(inkMark(distance)), ...Object.fromEntries(dots) }
  const archive = `${FOLDER}ink_print.zip`
  // The machine takes this one only with its entries as they are.
  await files.write(archive, zipSync(entries, { level: 0 }))
  return archive
}
