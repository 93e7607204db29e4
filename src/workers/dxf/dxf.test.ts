import { Resvg } from '@resvg/resvg-js'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { closePaths } from '../algorithms/close-paths'
import { convertDxfToSvg, preprocessDxf } from './convert'
import { NativeDxfPreprocessor, toMillimetres } from './dxf-helper'
import { DRAWINGS, drawing } from './test-drawings'

const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
afterEach(() => warn.mockClear())

/** Size of the lines themselves, in the document's units. */
function drawnSize(svg: string): number[] {
  const thin = svg
    .replace(/stroke-width:[^;]*;/g, 'stroke-width:0.0001;')
    .replace(/stroke-width="[^"]*"/g, 'stroke-width="0.0001"')
  const { width, height } = new Resvg(
    thin.replace(/ width="[^"]*" height="[^"]*"| width="[^"]*"\s*height="[^"]*"/, ' width="900" height="900"'),
  ).getBBox()!
  return [width, height]
}

const count = (text: string, part: string) => text.split(part).length - 1

describe('drawings', () => {
  test.each(DRAWINGS)('$name come at their size', async ({ name, text, width, height }) => {
    // The reader that keeps splines as curves leaves hatches out.
    for (const parser of name === 'hatches' ? (['old'] as const) : (['old', 'new'] as const)) {
      const result = await preprocessDxf({ text, options: { parser, precision: 0.01 } })
      expect(drawnSize(toMillimetres(result)), parser).toEqual([expect.closeTo(width, 1), expect.closeTo(height, 1)])
    }
  })

  test('the page is as large as the corners say, and stands on its head', async () => {
    const size = async (...entities: (string | number)[][]) => {
      const { svgStr } = await convertDxfToSvg(drawing({ unit: 1, entities }))
      return svgStr.match(/width="([^"]*)" height="([^"]*)"><g transform="([^"]*)"/)!.slice(1)
    }
    const line = ['LINE', 10, 20_000, 20, 0, 11, 20_010, 21, 5]
    expect(await size(line)).toEqual(['254mm', '127mm', 'translate(-508000,0) scale(25.4,-25.4)'])
    expect(await size(['CIRCLE', 10, 3, 20, 4, 40, 2])).toEqual(['0mm', '0mm', expect.any(String)])
    expect(await size()).toEqual(['0mm', '0mm', 'translate(0,0) scale(25.4,-25.4)'])
  })

  test('what asks for endless copies of a block is refused', async () => {
    const hole = ['CIRCLE', 10, 0, 20, 0, 40, 1]
    const text = drawing({ blocks: { hole: [0, 0, hole] }, entities: [['INSERT', 2, 'hole', 70, 30_000, 71, 30_000]] })
    for (const parser of ['old', 'new'] as const)
      await expect(convertDxfToSvg({ text, options: { parser } })).rejects.toThrow('too often')
  })

  test('what is no drawing gives nothing', async () => {
    expect(await preprocessDxf('no drawing')).toEqual({ svg: '', res: '', unitScale: 1 })
  })
})

describe('contours', () => {
  const path = (d: string, style = "style='a'") => `<path ${style} d='${d}'/>`
  const close = (body: string, tolerance = 0.01) =>
    closePaths(`<svg><g transform="scale(2,-2)">${body}</g></svg>`, tolerance)

  test('a nearly closed line is closed; gaps, specks and closed ones stay', () => {
    expect(close(path('M0 0L5 0L5 5L0.004 0'))).toContain('L0.004,0Z')
    for (const d of ['M0 0L5 0L5 5L0.006 0', 'M0 0L0.001 0', 'M0 0h5v5z']) expect(close(path(d))).toContain(path(d))
  })

  test('lines that run round together become one, however they were drawn', () => {
    const sides = [path('M0 0L9 0'), path('M9 6L9 0.001'), path('M9 6A4.5 3 0 0 1 0 6'), path('M0 0L0 6')]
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
      read2Str: async (path: string) => files.get(path)!,
    },
  }
  const native = new NativeDxfPreprocessor(host, { convert: convertDxfToSvg, destroy() {} })
  const text = drawing({
    unit: 6,
    entities: [['LWPOLYLINE', 90, 4, 70, 0, 10, 0, 20, 0, 10, 1, 20, 0, 10, 1, 20, 1, 10, 0, 20, 0.005]],
  })
  const { svg, res, unitScale } = await native.preprocess({ text, options: { parser: 'new', precision: 0.1 } })
  expect(unitScale).toBe(1000)
  expect(host.wasmKit.process_path.mock.calls[0][1]).toBe(0.0001)
  expect(res === svg).toBe(true)
})
