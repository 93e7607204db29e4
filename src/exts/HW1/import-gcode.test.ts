/*
 * Feeds lines one after another to a single translator, so an expected place can depend on the
 * lines before it.
 */
import { expect, test } from 'vitest'
import { createTranslator } from './import-gcode'

// X stands at -10 after the first line, so the relative `X2` gives -(10 + 2) = -12.
test('a program of other software moves where this machine has its bed, in steps or not', () => {
  const translate = createTranslator()
  const lines = [
    ['G1 X10 Y5 F1200 S500', 'G1 X-10.000 Y-5.000 F1200 S500'],
    ['G91', ''],
    ['G1 X2', 'G1 X-12.000'],
    ['G90 ; from here on', ''],
    ['G00 X1', 'G0 X-1.000'],
    ['G1 Y3', 'G1 Y-3.000'],
    ['G1 Z-1 F300', 'G1 F300'],
    ['G91', ''],
    ['G1 X1 Y1', 'G1 X-2.000 Y-4.000'],
    ...['G0 Z5', 'M3 S1000', 'g1 x5', 'G2 X5 Y5 I1 J0', ''].map((same) => [same, same]),
  ]
  expect(lines.map(([line]) => translate(line))).toEqual(lines.map(([, result]) => result))
})
