/*
 * Puts together the pictures for the blade's test and the backlash test from strings of SVG
 * shapes. All coordinates refer to the one 320 by 220 area that picture sets, and what comes later
 * in a string is painted over what comes before, so the sheet goes first.
 */
import { drawing, drawMachine } from '@lathmere/framework'
import { TEST_COLUMNS, TEST_ROWS } from '../calibration-programs'
import { look } from '../look'

const SHEET = '#f4f6fa'
const INK = '#383c49'
const STEEL = '#8a8c97'
const BEAM = '#5ab0ff'

const picture = (shapes: string) => drawing(320, 220, shapes)
const sheet = `<rect x="40" y="14" width="240" height="192" rx="6" fill="${SHEET}"/>`
const TICK = `<circle cx="266" cy="186" r="24" fill="#2fbf5b"/><path d="M255 187l8 8 15-17" stroke="#fff" stroke-width="6"/>`

// The blade's test: rows of short lines, and a square behind the last of them.

const across = (column: number) => 76 + column * 36
/**
 * With columns 36 apart and rows 14, the cell in column 3 of row 4 starts at 184, 104.
 */
const down = (row: number) => 48 + row * 14
const cuts = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    // Divided by the size of the whole grid, not by count, so a line looks the same in a half-done
    // test as in the finished one. It starts at 0.25 and stays below 1.
    const strength = 0.25 + (0.75 * i) / (TEST_ROWS * TEST_COLUMNS)
    return `<path d="M${across(i % TEST_COLUMNS)} ${down(Math.floor(i / TEST_COLUMNS))}h28" stroke="${INK}" stroke-width="3" opacity="${strength.toFixed(2)}"/>`
  }).join('')
/**
 * The tip is at x, y. The blade rises 14 and then 40 from it, which is why the holder begins 54
 * above.
 */
const knife = (x: number, y: number) =>
  `<path d="M${x} ${y}l-8-14v-40h16v40z" fill="${STEEL}"/><path d="M${x - 15} ${y - 54}h30v-30h-30z" fill="${INK}"/>`
const name = (x: number, y: number, text: string | number) =>
  `<text x="${x}" y="${y}" text-anchor="middle" font-family="sans-serif" font-size="12" font-weight="600" fill="${INK}">${text}</text>`
/**
 * Five letters are written out, so they fit a grid of five columns. Each is centred 14 to the
 * right of where its line of 28 starts.
 */
const names = [
  ...Array.from('ABCDE', (letter, column) => name(across(column) + 14, 34, letter)),
  ...Array.from({ length: TEST_ROWS }, (_, row) => name(58, down(row) + 4, row + 1)),
].join('')

/**
 * In a grid of five columns, 23 lines end in column 2 of row 4, so the knife of the test stands at
 * column 3, where the next line would begin.
 */
export const BLADE_PICTURES = {
  sheet: picture(sheet + knife(160, 130)),
  test: picture(sheet + cuts(23) + knife(across(3), down(4))),
  result: picture(`${sheet}${names}${cuts(TEST_ROWS * TEST_COLUMNS)}
    <path d="M${across(5)} ${down(9)}h10v10h-10z" stroke="${INK}" stroke-width="3"/>`),
}

// Lines in two halves: with play in the axes they miss each other.

const halves = [0, 1, 2]
  .map((i) => `<path d="M${64 + i * 36} 66v42M${64 + i * 36} 112v42M184 ${70 + i * 40}h34M222 ${70 + i * 40}h34"/>`)
  .join('')
const marks = `<g stroke="${INK}" stroke-width="4">${halves}</g>`

export const BACKLASH_PICTURES = {
  paper: picture(`<rect x="20" y="10" width="280" height="200" rx="12" fill="${STEEL}"/>
    <rect x="92" y="52" width="136" height="116" rx="4" fill="${SHEET}"/>`),
  test: picture(`${sheet}${marks}<circle cx="136" cy="112" r="9" fill="${BEAM}"/>`),
  done: picture(sheet + marks + TICK),
}

export const AT_BUTTON = drawMachine(look, 'button')
