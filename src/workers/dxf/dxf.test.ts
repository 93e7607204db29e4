/*
 * Checks the way from the text of a drawing to its SVG, mostly on small drawings put together from
 * codes and values. The results are either measured with Resvg or compared as path data, and where
 * both parsers matter the same drawing goes through each of them. The closing of contours is
 * checked by itself on short handwritten SVG, and once more behind a host whose files live in a
 * map.
 */
import { Resvg } from '@resvg/resvg-js'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { combinePoints, PathData } from '@/geometry'
import { closePaths } from '../algorithms/close-paths'
import { convertDxfToSvg, preprocessDxf } from './convert'
import { NativeDxfPreprocessor } from './dxf-helper'
import { codes, DRAWINGS, drawing } from './test-drawings'

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
afterEach(() => warn.mockClear())

/** Size of the lines themselves in millimetres. */
function drawnSize(svg: string): number[] {
  // At its full width the stroke could count towards the box. The page's own size goes too, so
  // that only what is drawn decides.
  const thin = svg.replace('stroke-width="0.5"', 'stroke-width="0.0001"')
  const { width, height } = new Resvg(thin.replace(/ width="\S*" height="\S*" viewBox="[^"]*"/, '')).getBBox()!
  return [width, height]
}

const PARSERS = ['old', 'new'] as const

const count = (text: string, part: string) => text.split(part).length - 1

describe('drawings', () => {
  test.each(DRAWINGS)('$name come at their size', async ({ text, width, height }) => {
    for (const parser of PARSERS) {
      const { svg } = await preprocessDxf({ text, options: { parser, precision: 0.01 } })
      // The 1 means one decimal, so a size may be off by less than 0.05.
      expect(drawnSize(svg), parser).toEqual([expect.closeTo(width, 1), expect.closeTo(height, 1)])
    }
  })

  test('the page is as large as what is drawn, and begins at zero however far away that is', async () => {
    const read = async (unit: number, line: (string | number)[], parser?: 'new') => {
      // Neither circle may stretch the page: one lies at 1e308, which times 25.4 is no longer a
      // finite number, and the other has empty coordinates.
      const text = drawing({ unit, entities: [line, ['CIRCLE', 10, 1e308, 20, 0, 40, 1], ['CIRCLE', 10, '', 20, '']] })
      const { svg } = await convertDxfToSvg({ text, options: { parser } })
      return /viewBox="([^"]*)".* d="([^"]*)"/.exec(svg)!.slice(1)
    }
    // 10 by 5 inches, which makes 254 by 127 millimetres. The line rises in the drawing, and as y
    // points down in SVG it starts at the bottom, at 0,127.
    const line = ['LINE', 10, 2e9, 20, -5e9, 11, 2e9 + 10, 21, 5 - 5e9]
    expect(await read(1, line)).toEqual(['0 0 254 127', 'M0,127L254,0'])
    const mile = ['LINE', 10, 0, 20, 0, 11, 1, 21, 1]
    // Without a named parser a mile keeps its bare number; the new one turns it into 1609344
    // millimetres.
    expect(await read(3, mile)).toEqual(['0 0 1 1', 'M0,1L1,0'])
    expect(await read(3, mile, 'new')).toEqual(['0 0 1609344 1609344', 'M0,1609344L1609344,0'])
  })

  test('only what the drawing shows arrives, each thing in its colour', async () => {
    const point = (x: number, ...more: (string | number)[]) => ['LINE', 10, x, 20, 0, 11, x, 21, 1, ...more]
    // The lines of the block stand at x 1 to 5 and the insertions at 20, 30 and 40, so each x in
    // the result tells which line came through which insertion. Names differ in case on purpose:
    // PART and part, FROZEN and Frozen, are the same.
    const text = drawing({
      layers: { cut: [1], off: [-1], Frozen: [3, 1] },
      blocks: { part: [0, 0, point(1), point(2, 8, 'cut'), point(3, 62, 0), point(4, 62, 5), point(5, 60, 1)] },
      entities: [
        point(0),
        point(10, 8, 'off'),
        point(11, 8, 'FROZEN'),
        point(12, 67, 1),
        ...['cut', 'off', 'frozen'].map((layer, i) => ['INSERT', 2, 'PART', 8, layer, 62, 3, 10, 20 + 10 * i, 20, 0]),
        ['MTEXT', 1, 'Label'],
        ['3DFACE', 8, 'frozen'],
      ],
    })
    const { svg, leftOut } = await convertDxfToSvg(text)
    const shown = [...svg.matchAll(/stroke:(#\w+)" d="M([\d.]+)/g)].map(([, colour, x]) => `${x} ${colour}`)
    const onCut = ['21 #ff0000', '22 #ff0000', '23 #00ff00', '24 #0000ff']
    expect(shown).toEqual(['0 #000000', ...onCut, '32 #ff0000'])
    // The face on the frozen layer isn't reported, since it wouldn't show anyway.
    expect(leftOut).toEqual(['texts'])

    // The same code 67 that hid a line above doesn't hide it when the drawing has nothing else.
    const sheet = await convertDxfToSvg(drawing({ entities: [point(5, 67, 1)] }))
    expect(count(sheet.svg, '<path')).toBe(1)
  })

  test.each([
    ['points', ['POINT', 10, 1, 20, 1]],
    ['points', ['LINE', 10, 1, 20, 1, 11, 1, 21, 1]],
    ['damaged', ['CIRCLE', 10, 1, 20, 1, 40, 1e308]],
    ['blocks', ['INSERT', 2, 'elsewhere', 10, 1, 20, 1]],
    ['blocks', ['INSERT', 2, 'linked', 10, 1, 20, 1]],
  ])('of a drawing, %s are left out and told: %s', async (kind, entity) => {
    // The long line is the one path that must remain beside each entity left out.
    const text = drawing({ links: ['linked'], entities: [['LINE', 10, 0, 20, 0, 11, 9, 21, 9], entity] })
    const { svg, leftOut } = await convertDxfToSvg(text)
    expect(leftOut).toEqual([kind])
    expect(count(svg, '<path')).toBe(1)
  })

  test('an area has its outline alone, and a curve given by its points passes smoothly through them', async () => {
    // Only codes 11 and 21 are given, so these are points the curve passes through, not points
    // that pull at it.
    const ring = [11, 20, 21, 0, 11, 30, 21, 10, 11, 20, 21, 20, 11, 10, 21, 10]
    const text = drawing({
      entities: [
        ['SOLID', 10, 0, 20, 0, 11, 10, 21, 0, 12, 0, 22, 5, 13, 10, 23, 5],
        ['SPLINE', 70, 1, 71, 3, 74, 4, ...ring],
      ],
    })
    const { svg } = await convertDxfToSvg({ text, options: { parser: 'new' } })
    const [area, curve] = [...svg.matchAll(/ d="([^"]*)"/g)].map(([, d]) => d)
    // The third and fourth corners are stored crosswise, so the outline goes to 10,5 before 0,5.
    // The page is 20 high, which turns these into 10,15 and 0,15.
    expect(area).toBe('M0,20L10,20L10,15L0,15Z')
    // Only a pair right before a C or the Z is matched: the start and the end of each piece,
    // without the points that pull at it.
    const ends = [...curve.matchAll(/[-\d.]+,[-\d.]+(?=C|Z)/g)].map(String)
    expect(ends).toEqual(['20,20', '30,10', '20,0', '10,10', '20,20'])
    // A circle through the four is as wide and as high; a corner would stick out.
    expect(drawnSize(svg)).toEqual([expect.closeTo(30, 0), expect.closeTo(20, 0)])
  })

  test('a heavy point draws its curve near without a hook', async () => {
    const weights = [1, 5, 1, 1]
    const points = [0, 0, 20, 30, 50, -10, 80, 20]
    const text = drawing({
      entities: [
        [
          'SPLINE',
          ...codes('70 4 71 3 72 8 73 4'),
          ...[0, 0, 0, 0, 1, 1, 1, 1].flatMap((knot) => [40, knot]),
          ...weights.flatMap((weight) => [41, weight]),
          ...points.flatMap((value, i) => [i % 2 ? 20 : 10, value]),
        ],
      ],
    })
    const { svg } = await convertDxfToSvg({ text, options: { parser: 'new' } })
    // The curve is read back and broken into short straight lines, so a hook shows as an x smaller
    // than the one before.
    const path = new PathData().addString(/ d="([^"]*)"/.exec(svg)![1])
    // Each of its points lies farther to the right than the last.
    const [xs] = path.getContours({ tolerance: 0.001 }).map((contour) => combinePoints(contour).map(({ x }) => x))
    expect(xs).toEqual(xs.toSorted((a, b) => a - b))
  })

  test('what asks for endless copies of a block is refused', async () => {
    const hole = ['CIRCLE', 10, 0, 20, 0, 40, 1]
    // A single insertion with 30,000 rows and as many columns would make 900 million circles.
    const text = drawing({ blocks: { hole: [0, 0, hole] }, entities: [['INSERT', 2, 'hole', 70, 30_000, 71, 30_000]] })
    for (const parser of PARSERS)
      await expect(convertDxfToSvg({ text, options: { parser } })).rejects.toThrow('too often')
  })

  test('what is no drawing gives nothing', async () => {
    expect((await preprocessDxf('no drawing')).svg).not.toContain('<path')
  })
})

describe('contours', () => {
  const path = (d: string, style = "style='a'") => `<path ${style} d='${d}'/>`
  // The tolerance counts after the scale of 2: a gap of 0.004 becomes 0.008 and is closed, one of
  // 0.006 becomes 0.012 and stays.
  const close = (body: string, tolerance = 0.01) =>
    closePaths(`<svg><g transform="scale(2,-2)">${body}</g></svg>`, tolerance)

  test('a nearly closed line is closed; gaps, specks and closed ones stay', () => {
    expect(close(path('M0 0L5 0L5 5L0.004 0'))).toContain('L0.004,0Z')
    for (const d of ['M0 0L5 0L5 5L0.006 0', 'M0 0L0.001 0', 'M0 0h5v5z']) expect(close(path(d))).toContain(path(d))
  })

  test('lines that run round together become one, however they were drawn', () => {
    // The second and fourth sides run against the others and have to be turned round, and the
    // second misses its corner by 0.001.
    const sides = [path('M0 0L9 0'), path('M9 6L9 0.001'), path('M9 6A4.5 3 0 0 1 0 6'), path('M0 0L0 6')]
    // It starts at a corner of the contour but leads nowhere, so it neither hinders the closing
    // nor changes.
    const tail = path('M0 0L-5 -5')
    const other = path('M30 0L39 0', "style='b'")
    const result = close([...sides, tail, other].join(''))
    expect(result).toContain('<path style=\'a\' d="M0,0L9,0L9,6A4.5,3 0,0,1 0,6L0,0Z"/>' + tail + other)
    expect(count(result, '<path')).toBe(3)
    // Nobody can tell which of three ways is the contour's.
    expect(close([...sides, path('M0 0L9 6')].join(''))).not.toContain('Z')
  })
})

test('the host closes contours across millimetres, whatever the unit of the drawing', async () => {
  const files = new Map<string, string>()
  // Passes paths instead of text, as files are written, processed and read back by name.
  const host = {
    wasmKit: {
      process_path: vi.fn(async (path: string, tolerance: number) => {
        files.set('/result', closePaths(files.get(path)!, tolerance))
        return '/result'
      }),
    },
    fileHelper: {
      saveFileWithFetch: async (_type: string, name: string, text: string) => {
        files.set(`/temporary${name}`, text)
        return { filePath: `/temporary${name}` }
      },
      readText: async (path: string) => files.get(path)!,
    },
  }
  const native = new NativeDxfPreprocessor(host, { convert: convertDxfToSvg, destroy() {} })
  // The ends lie 0.005 apart. In metres that is 5 millimetres, far more than the tolerance of 0.1,
  // but measured in bare units it would be less and the line would be closed.
  const text = drawing({
    unit: 6,
    entities: [['LWPOLYLINE', 90, 4, 70, 0, 10, 0, 20, 0, 10, 1, 20, 0, 10, 1, 20, 1, 10, 0, 20, 0.005]],
  })
  const { svg } = await native.preprocess({ text, options: { parser: 'new', precision: 0.1 } })
  expect(host.wasmKit.process_path.mock.calls[0][1]).toBe(0.1)
  expect(svg).not.toContain('Z')
})
