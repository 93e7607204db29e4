/*
 * Prints small pictures on a simulated ink head and compares the colours on the bed with the page.
 * The helper print writes one manifest, from which writePrintData makes the dot files and
 * generateGcode the program; the replay then follows the program and loads the dots by file name.
 * A wrong place, a wrong file number or a wrong colour thus shows up as a difference in the marks.
 * Further tests look at the preview points, at the exact text of a program and at what happens
 * when dot files are absent or cut short.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { comparePicture } from '../../../machines/motion/compare'
import type { Family } from '../../../machines/motion/family'
import { printWord } from '../../../machines/motion/ink-head'
import type { Marks } from '../../../machines/motion/marks'
import { replayProgram } from '../../../machines/motion/replay'
import { estimateTime } from '../estimate-time'
import { generateGcode } from '../generate-gcode'
import type { InkElement } from '../manifest'
import { writePointFiles } from '../point-files'
import { writePrintData } from './separate'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-ink-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** A print head whose nozzles stand beside the axes. */
const NOZZLES = { x: 36, y: -7 }
/**
 * The nozzles print at the place of the axes plus this offset, so element takes it away again. A
 * page of 10 mm at 10, 20 starts with the axes at X-26 Y33.385, which puts the nozzles at 10,
 * 26.385: one stripe of 3.615 above that ends at the page's lower edge, 30.
 */
const family: Family = { words: { M450: printWord(NOZZLES) } }

/** A picture of this size with its corner at x, y of the bed, as the page describes it. */
const element = (id: string, x: number, y: number, size: number, more: Partial<InkElement> = {}): InkElement => ({
  id,
  filename: `${id}.png`,
  type: 'bitmap',
  speed: 14_400,
  cWidth: size,
  cHeight: size,
  start_x: x - NOZZLES.x,
  start_y: y + size - 3.615 - NOZZLES.y,
  pieces_h: 3.615,
  z_num: 5,
  retract_height: 3,
  widthDpi: 635,
  destWidthPixel: Math.ceil(size * 25 * 1.001),
  F0: 14_400,
  F3: 8400,
  F4: 8400,
  head: `# inkConfig=${JSON.stringify({ offset: NOZZLES, useOffset: true })}\n`,
  destHeightPixel: Math.ceil(((size * 1212) / 25.4) * 0.995),
  passNum: 4,
  weave: true,
  ...more,
})

async function draw(name: string, size: number, colour: (x: number, y: number) => number[]) {
  // Four bytes make a pixel: the index shifted by two is its number, and the lowest two bits
  // choose red, green, blue or alpha.
  const pixels = Uint8Array.from({ length: size * size * 4 }, (_, i) => {
    const x = (i >> 2) % size
    const y = Math.floor((i >> 2) / size)
    return colour(x, y)[i & 3]
  })
  await sharp(pixels, { raw: { width: size, height: size, channels: 4 } })
    .png()
    .toFile(join(folder, name))
}

async function print(elements: InkElement[]) {
  writeFileSync(join(folder, 'print.json'), JSON.stringify({ head: 'G0 Z0\n', tail: 'G0 Z0\n', elements }))
  const job = { inputDir: folder, manifestName: 'print.json' }
  const outputFile = join(folder, 'print_gcode.txt')
  // The dots have to be on disk before the replay, which fetches them through files.
  await writePrintData({ ...job, outputDir: folder })
  const text = readFileSync(await generateGcode({ ...job, outputFile, routine: 'inkJetGCodeSync' }), 'utf8')
  const files = (name: string) => readFileSync(join(folder, name))
  const result = replayProgram(text, { family, files, area: { width: 100, height: 100 } })
  return { text, estimate: estimateTime(outputFile), ...result }
}

/** Share of the square millimetres around a picture whose colour is not the one it should be. */
function difference(marks: Marks, x: number, y: number, size: number, colour: (x: number, y: number) => number[]) {
  // The margin of 2 mm is expected to stay white, so ink beside the page counts as a difference
  // too.
  const box = { left: x - 2, top: y - 2, right: x + size + 2, bottom: y + size + 2 }
  const parts = [0, 1, 2].map((part) => {
    // Colours come as three bytes for each cell. Every third one is kept, so that the comparison
    // sees a plain picture of a single colour part.
    const read = (cells: typeof box) => Uint8Array.from(marks.readColours(cells).filter((_, i) => i % 3 === part))
    const expected = (px: number, py: number) =>
      px < x || py < y || px > x + size || py > y + size
        ? 255
        : colour(Math.floor((px - x) * 10), Math.floor((py - y) * 10))[part]
    return comparePicture({ read }, box, expected, 10, 10)
  })
  // The worst of the three parts counts. An average would let a fault in one colour shrink.
  return Math.max(...parts)
}

/** Colours that tell left from right and top from bottom. */
const page = (x: number, y: number) => [55 + x * 2, 155 - (y >> 1), x > 50 ? 255 : 30, 255]

// The last row doubles the columns and halves the density, so the page should come out with the
// same full colours. Its three passes share the columns between them instead of printing them
// again.
test.each<Partial<InkElement>>([
  { weave: true, reverse: false },
  { weave: true, reverse: true },
  { weave: false, reverse: true, passNum: 1 },
  { widthDpi: 1270, colorDensity: 50, passNum: 3 },
])('what lies on the bed is the page: %j', async (way) => {
  await draw('p.png', 100, page)
  // The first 2 mm are black but fully transparent. They have to stay white on the bed, so the
  // colour of a clear pixel must not leak through.
  await draw('q.png', 50, (x) => (x < 20 ? [0, 0, 0, 0] : [0, 0, 0, 255]))
  const { marks, faults, seconds, estimate } = await print([element('p', 10, 20, 10, way), element('q', 30, 5, 5, way)])
  expect(faults).toEqual([])
  expect(estimate / seconds).toBeCloseTo(1, 1)
  expect(difference(marks, 10, 20, 10, page)).toBe(0)
  expect(difference(marks, 30, 5, 5, (x) => (x < 20 ? [255, 255, 255] : [0, 0, 0]))).toBe(0)
})

test('the preview shows the ways of the head on the design', async () => {
  await draw('w.png', 10, () => [0, 0, 0, 255])
  await print([element('w', 10, 20, 10)])
  writePointFiles(join(folder, 'print_gcode.txt'), join(folder, 'points-'))
  const floats = new Float32Array(new Uint8Array(readFileSync(join(folder, 'points-0'))).buffer)
  // Places come first, two numbers of five.
  const places = floats.subarray(0, (floats.length / 5) * 2)
  const [across, down] = [0, 1].map((axis) => places.filter((_, i) => i % 2 === axis))
  expect(Math.min(...across)).toBe(10)
  expect(Math.max(...across)).toBe(20)
  // Two stripes of 3.615 mm cover just 7.23 of the 10 mm, so there are three. The head's places
  // are the tops of the stripes, from 26.385 for the lowest to 19.155, given on the page and not
  // on the axes.
  expect([Math.min(...down), Math.max(...down)]).toEqual([30 - 3 * 3.615, 30 - 3.615].map((y) => expect.closeTo(y, 2)))
})

// Two unwoven passes of 30 % lie over the same columns and make 60 %, which leaves 102 of 255.
// Without saturation, red weighs about 0.3: 0.3 · 200 + 0.7 · 100 = 130. A brightness of 150
// multiplies by 1.5.
test.each<[colour: number[], settings: Partial<InkElement>, printed: number[]]>([
  [[0, 0, 0, 255], { colorDensity: 30, weave: false, passNum: 2 }, [102, 102, 102]],
  [[0, 0, 0, 0], { backgroud_R: 200, backgroud_G: 0, backgroud_B: 50 }, [200, 0, 50]],
  [[200, 100, 100, 255], { saturation: 0 }, [130, 130, 130]],
  [[100, 50, 0, 255], { brightness: 150 }, [150, 75, 0]],
])('a colour %j is printed as %j makes it', async (colour, settings, printed) => {
  await draw('c.png', 10, () => colour)
  const { marks } = await print([element('c', 10, 20, 5, settings)])
  expect(difference(marks, 10, 20, 5, () => printed)).toBe(0)
})

test('the program tells the machine which dots to load, where they begin and how high the head goes', async () => {
  await draw('s.png', 10, () => [0, 0, 0, 255])
  const cleaning = { clean_before_job: true, spit_x: 300, spit_y: 10, spit_z: 12.5 }
  const way = { ...cleaning, head: '', passNum: 2, reverse: true, start_x: 30, start_y: 46.385 }
  const { text } = await print([element('s', 0, 0, 3, way)])
  // A page of 3 mm fits into one stripe, and its two woven passes get a file each. With reverse
  // the odd way runs from X33 back to X30. Printing is done at Z5, and the retract height of 3
  // lifts the head to Z2 after each way.
  expect(text).toBe(
    'G0 Z0\nG0 F14400\nG0 X300 Y10 F14400\nG0 Z12.5 F8400\nM450 S1\nM450 S9T2\nG0 Z0 F8400\n' +
      '#num:0\nM450 S7\nM450 S3 D0.mbd\nG0 X30 Y46.385 F14400\nG0 Z5 F8400\nM450 S5\n' +
      'G0 X33 Y46.385 F14400\nG0 Z2 F8400\n#---------1---------\n' +
      '#num:1\nM450 S7\nM450 S3 D1.mbd\nG0 X33 Y46.385 F14400\nG0 Z5 F8400\nM450 S5\n' +
      'G0 X30 Y46.385 F14400\nG0 Z2 F8400\n#---------1---------\nG0 Z0\n',
  )
  // The bed is 400 mm wide here because the cleaning place lies at X300, beyond the 100 mm that
  // print uses.
  const run = (files: (name: string) => Uint8Array | undefined) =>
    replayProgram(text, { family, files, area: { width: 400, height: 100 } }).faults[0]
  expect(run(() => undefined)).toBe('has no "0.mbd" to print')
  // One byte less is enough to make the file unfit, so a file that was cut off in writing is
  // noticed.
  expect(run((name) => readFileSync(join(folder, name)).subarray(0, -1))).toMatch('not whole')
  // planInk has to refuse this height before it lays out stripes: with 0 each stripe would end at
  // the row where it began, and its loop would never come to an end.
  await expect(print([element('s', 0, 0, 3, { pieces_h: 0 })])).rejects.toThrow('stripes without height')
})
