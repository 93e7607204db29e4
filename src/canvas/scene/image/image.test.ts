import { expect, test } from 'vitest'
import { adjustBands, createAdjustments, getPixelSteps, pickAdjustments, runPixelSteps } from './adjust'
import { gaussianBlur } from './blur'
import { findContentEdges } from './clip'
import { floodFillTransparent } from './flood-fill'

/** Runs the adjustments on one row of pixels, each of red, green, blue and perhaps alpha. */
function adjust(record: object, ...colors: number[][]): number[][] {
  const data = new Uint8ClampedArray(colors.flatMap(([r, g, b, a = 255]) => [r, g, b, a]))
  runPixelSteps({ data, width: colors.length, height: 1 }, getPixelSteps({ ...createAdjustments(), ...record }))
  return colors.map(([, , , a], i) => [...data.subarray(4 * i, 4 * i + (a === undefined ? 3 : 4))])
}

test.each([
  [{ grayValue: [100, 200] }, [200, 100, 50], [61, 61, 61]],
  [{ grayValue: [200, 100] }, [90, 90, 90, 7], [0, 0, 0, 7]],
  [{ grayValue: [128, 128] }, [9, 0, 0], [128, 128, 128]],
  [{ colorInverted: true }, [0, 100, 255, 3], [255, 155, 0, 3]],
  [{ brightness: 10 }, [0, 100, 250, 0], [40, 140, 255, 0]],
  [{ saturation: -50 }, [200, 100, 50], [125, 125, 125]],
  [{ saturation: 50 }, [140, 120, 100], [160, 120, 80]],
  [{ saturation: 50 }, [250, 0, 0], [250, 0, 0]],
  [{ filterList: ['binary'] }, [126, 126, 126], [0, 0, 0]],
  [{ filterList: ['binary'] }, [127, 127, 127], [255, 255, 255]],
  [{ filterList: ['comic3'] }, [5, 5, 5], [255, 255, 255]],
  [{ filterList: ['dot'] }, [90, 90, 90, 7], [0, 0, 0, 7]],
  [{ filterList: ['unknown'] }, [1, 2, 3], [1, 2, 3]],
])('%o makes %o into %o', (record, color, expected) => {
  expect(adjust(record, color)).toEqual([expected])
})

test('contrast spreads colours and leaves alpha alone', () => {
  const [dark, light] = adjust({ contrast: 40 }, [100, 100, 100, 255], [160, 160, 160, 128])
  expect(dark[0] < 100).toBe(true)
  expect(light[0] > 160).toBe(true)
  expect(dark[3]).toBe(255)
  expect(light[3]).toBe(128)
})

test('sharpness moves the lightness across an edge and keeps the hue', () => {
  const edge = [...Array(6).fill([60, 30, 30]), ...Array(6).fill([200, 100, 100])]
  const step = (pixels: number[][]) => pixels[6][0] - pixels[5][0]
  const soft = adjust({ sharpness: 30 }, ...edge)
  const sharp = adjust({ sharpness: 70 }, ...edge)
  expect(step(soft)).toBeLessThan(step(edge))
  expect(step(sharp)).toBeGreaterThan(step(edge))
  for (const [, green, blue] of [...soft, ...sharp]) expect(green).toBe(blue)
})

test('embossed edges are lit from one side', () => {
  const levels = (strength: number, ...greys: number[]) =>
    adjust(
      { filterList: ['emboss'], filterAttrsMap: { emboss: { strength } } },
      ...greys.map((grey) => [grey, grey, grey]),
    ).map(([grey]) => grey)
  expect(levels(5, 50, 50, 60, 60)).toEqual([128, 178, 178, 128])
  expect(levels(10, 60, 60, 50, 50)).toEqual([128, 28, 28, 128])
})

test.each([{ contrast: 30, brightness: 5 }, { sharpness: 80, contrast: -20 }, { filterList: ['dot'] }])(
  'with %o it does not matter in how many bands a picture comes',
  (record) => {
    const width = 8
    const values = Array.from({ length: 4 * width * 6 }, (_, i) => (i * 37) % 256)
    const cut = (from: number, to: number) => ({
      data: new Uint8ClampedArray(values.slice(4 * width * from, 4 * width * to)),
      width,
      height: to - from,
    })
    const steps = getPixelSteps({ ...createAdjustments(), ...record })
    const whole = cut(0, 6)
    runPixelSteps(whole, steps)
    const bands = adjustBands([cut(0, 2), cut(2, 5), cut(5, 6)], steps)
    expect(bands.flatMap(({ data }) => [...data])).toEqual([...whole.data])
  },
)

test('an even area stays as it is when blurred', () => {
  const levels = new Uint8Array(600).fill(255)
  gaussianBlur(levels, 30, 20, 7, 2.6)
  expect(levels.every((level) => level === 255)).toBe(true)
})

test('a photo that is lighter at the top left gets no line at its other edges', () => {
  const width = 80
  const height = 80
  const levels = Array.from({ length: width * height }, (_, i) => 240 - (i % width) - Math.floor(i / width))
  const data = new Uint8ClampedArray(levels.flatMap((level) => [level, level, level, 255]))
  runPixelSteps({ data, width, height }, getPixelSteps({ ...createAdjustments(), filterList: ['comic1'] }))
  expect(data.every((level) => level === 255)).toBe(true)
})

test('values that make no sense are ignored', () => {
  const nonsense = { grayValue: [0, 1, 2], sharpness: '7', filterList: [3], filterAttrsMap: { emboss: {} } }
  expect(pickAdjustments({ ...nonsense, contrast: 5 } as never)).toEqual({ contrast: 5 })
})

test.each([
  [0, '1011'],
  [1, '0011'],
  [20, '0001'],
])('a fill with tolerance %i', (tolerance, left) => {
  const data = new Uint8ClampedArray([10, 10, 25, 90].flatMap((level) => [level, level, level, 255]))
  floodFillTransparent(data, 4, 1, 1, 0, tolerance)
  expect([3, 7, 11, 15].map((at) => (data[at] ? 1 : 0)).join('')).toBe(left)
})

test('the outermost visible pixels', () => {
  const data = new Uint8ClampedArray(4 * 12)
  for (const pixel of [5, 6, 9]) data[4 * pixel + 3] = 1
  expect(findContentEdges({ data, width: 4, height: 3 } as ImageData)).toEqual([1, 1, 2, 1, 1, 2, 1, 2])
})
