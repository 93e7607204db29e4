/*
 * Checks which of stroke and fill gets the colour in each export mode, and how point lists are
 * written.
 */
import { expect, test } from 'vitest'
import { svgPaintAttributes, svgPointsAttribute } from './attributes'

// The last two rows show that a mode other than "as-is" overrules the display's own isFill.
test.each([
  [{ isFill: true }, { fillStrokeExportMode: 'as-is' }, 'none', '#ff0000'],
  [{ isFill: true }, { fillStrokeExportMode: 'as-is', fillAlwaysAddStroke: true }, '#ff0000', '#ff0000'],
  [{ isFill: false }, { fillStrokeExportMode: 'as-is' }, '#ff0000', 'none'],
  [{ isFill: false }, { fillStrokeExportMode: 'as-fill' }, 'none', '#ff0000'],
  [{ isFill: true }, { fillStrokeExportMode: 'as-stroke' }, '#ff0000', 'none'],
] as const)('%o exported %o', (display, options, stroke, fill) => {
  expect(svgPaintAttributes({ layerColor: '#ff0000', ...display }, options)).toEqual({ stroke, fill })
})

test('points', () => {
  // Numbers are rounded to two digits, and the space after the last pair belongs to the expected
  // value.
  expect(
    svgPointsAttribute(
      [
        [0, 1.23456],
        [2, 3],
      ],
      { fractionPrecision: 2 },
    ),
  ).toEqual({ points: '0,1.23 2,3 ' })
  // A shape without points gives no attribute at all, not an empty one.
  expect(svgPointsAttribute([[]])).toEqual({})
})
