/*
 * Builds jobs from small SVG designs, runs them through the generator and checks what a machine
 * would make of the result. Each job is written to a shared temporary folder, and the program and
 * its preview are both replayed. Some tests compare the replayed marks with the design, others
 * read the program's text where exact commands or their order matter. Jobs reuse the same file
 * names, so one has to be finished before the next begins.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import { compareLines, markedOn } from '../../../machines/motion/compare'
import { replayProgram } from '../../../machines/motion/replay'
import type { Tool } from '../../../machines/motion/tool'
import { disc, dragKnife, pen, turnedKnife } from '../../../machines/motion/tools'
import { readContours } from '../contours'
import { generateGcode } from '../generate-gcode'
import type { JobParams, ToolElement } from '../manifest'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-tools-'))
afterAll(() => rmSync(folder, { recursive: true }))

const svg = (d: string, rule = 'nonzero') => `<svg><path fill="none" fill-rule="${rule}" stroke="#000" d="${d}"/></svg>`
const square = (x: number, y: number, size: number) => `M${x} ${y}h${size}v${size}h${-size}z`
const SHAPES =
  square(10, 10, 20) + // and in it a circle, a wave, a triangle
  'M22.5 20A2.5 2.5 0 1 1 17.5 20A2.5 2.5 0 1 1 22.5 20Z' +
  'M35 15C40 5 45 25 50 15' +
  'M35 30L50 30L40 45Z'

interface Run {
  toolType: number
  params?: JobParams
  head?: string
  tool?: Tool
}

/**
 * Each element becomes a file named by its index. Its own fields are spread last, so a test can
 * override any default. The default depths lie on either side of the simulated tools' contact at
 * 25: 20 is lifted, 26 marks.
 */
async function make(elements: (Partial<ToolElement> & { d: string; rule?: string })[], { toolType, ...job }: Run) {
  const whole = elements.map(({ d, rule, ...element }, i) => {
    writeFileSync(join(folder, `${i}.svg`), svg(d, rule))
    return { id: i, filename: `${i}.svg`, type: 'Vector', speed: 600, cutPressure: 26, empty_Z: 20, ...element }
  })
  // The M6 that ends the head is needed twice: on it the replay mounts the tool, and `block` looks
  // for it to find where the motion begins.
  const manifest = { head: `# note\n${job.head ?? ''}M6\n`, tail: '# end\n', params: job.params, elements: whole }
  writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest))
  const previewFile = join(folder, 'preview.txt')
  const routine = 'NL2GenGCodeSync'
  const request = {
    inputDir: folder,
    outputFile: join(folder, 'gcode.txt'),
    manifestName: 'manifest.json',
    previewFile,
  }
  const text = readFileSync(await generateGcode({ ...request, routine, toolType }), 'utf8')
  const run = (program: string) =>
    replayProgram(program, {
      area: { width: 60, height: 60 },
      family: {
        words: {
          M6: (program) => {
            program.tool = job.tool
          },
        },
      },
    })
  const preview = readFileSync(previewFile, 'utf8')
  // The preview is written as laser moves whatever the tool, so its marks are those of the beam.
  return { text, preview, ...run(text), shown: run(preview).marks.of('beam') }
}

const cutter = { medium: 'cut', depth: 'Z', contact: 25 } as const
const linesOf = (d: string) => readContours(svg(d), 0.001).map(({ points }) => points)
const clean = { stray: 0, missing: 0 }

// The simulated trail has to equal `angleOffset`: the motion leads the axis by that much and the
// tool drags its point back by it, so the two cancel on the design. The disc has a negative offset
// instead, which shortens both ends of a stroke by the 1.1 that the wheel reaches beyond its axis.
test.each([
  [
    'rotary knife',
    { toolType: 1, tool: turnedKnife({ ...cutter, trail: 3.1 }) },
    { angleOffset: 3.1, closeOffset: 1, angleThreshold: 10 },
  ],
  [
    'drag knife',
    { toolType: 2, tool: dragKnife({ ...cutter, trail: 0.5 }) },
    { angleOffset: 0.5, closeOffset: 1, angleThreshold: 360 },
  ],
  ['pen', { toolType: 3, tool: pen(cutter) }, {}],
  ['press', { toolType: 4, tool: pen(cutter) }, { closeOffset: 5 }],
  [
    'disc',
    { toolType: 5, tool: disc({ ...cutter, reachAt: () => 1.1 }) },
    { angleOffset: -1.1, closeOffset: 2, angleThreshold: 10 },
    // A wheel cannot follow narrow curves.
    square(10, 10, 20) + 'M50 30A10 10 0 1 1 30 30A10 10 0 1 1 50 30Z',
  ],
])('%s: its marks and the preview lie on the design', async (_, run, element, design = SHAPES) => {
  const { marks, shown, faults } = await make([{ ...element, d: design }], run)
  expect(faults).toEqual([])
  // Compared both ways: a mark off the design is stray, a piece of the design without a mark is
  // missing.
  expect(compareLines(markedOn(marks.of('cut')), linesOf(design))).toEqual(clean)
  expect(compareLines(markedOn(shown), linesOf(design))).toEqual(clean)
})

/** The program's lines between its first and last texts. */
const block = (text: string) => text.slice(text.indexOf('M6\n') + 3, text.indexOf('# end')).trim()

describe('knives', () => {
  test('turn and trail; a curve is cut in one go, at a sharp corner the knife is lifted', async () => {
    // With heading 0 the axis stands 3 ahead and 1 beside the point, so 10,10 becomes X13 Y11, and
    // W is 5 + 2 * (0 + 10) = 25. After the corner the heading is 90 degrees: 20,10 becomes X19
    // Y13, and W is 5 + 2 * (90 + 10) = 205.
    const element = { angleOffset: 3, pathOffset: 1, angleThreshold: 10, wStart: 5, wFactor: 2, wOffset: 10 }
    const { text } = await make([{ ...element, d: 'M10 10L20 10L20 30' }], { toolType: 1 })
    expect(block(text).split('\n')).toEqual([
      'G0 Z20',
      'G0 X13 Y11 W25',
      'G0 Z26',
      'G1 X23 F600',
      'G0 Z20',
      'G0 X19 Y13 W205',
      'G0 Z26',
      'G1 Y33',
      'G0 Z20',
    ])
    const round = await make([{ ...element, d: 'M22.5 20A2.5 2.5 0 1 1 17.5 20A2.5 2.5 0 1 1 22.5 20Z' }], {
      toolType: 1,
    })
    // A chord that strays 0.001 from a radius of 2.5 turns by about 3 degrees, well below the
    // threshold of 10, so the circle stays one stroke and the knife comes down once.
    expect(round.text.match(/^G0 Z26/gm)).toHaveLength(1)
  })

  test('cut what lies in a piece before the piece, across files, and each line deeper from pass to pass', async () => {
    const cut = { closeOffset: 0, cut_times: 2, pressure_step: 0.5 }
    const outer = square(0, 0, 30)
    const { text } = await make(
      [
        { ...cut, d: outer },
        { ...cut, repeat: 2, d: square(10, 10, 5) },
      ],
      { toolType: 2 },
    )
    // Pairs each travel with the depth that follows it. The outer square's corners have X 0 or 30,
    // which leave no remainder, while the inner one's 10 and 15 do. The first pass is shallower by
    // one step: 26 - 0.5 = 25.5.
    const steps = [...text.matchAll(/^G0 X(\d+).*\nG0 Z(\S+)/gm)].map(([, x, z]) => `${+x % 30 ? 'in' : 'out'} ${z}`)
    expect(steps).toEqual([...Array(2).fill(['in 25.5', 'in 26']).flat(), 'out 25.5', 'out 26'])
  })

  test('beside a laser: an axis of its own for the depth, and its offset in both directions', async () => {
    const row = (targetKey: string, offset: number) => ({ originalKey: '', targetKey, factor: 1, offset })
    const params = { isKnifeCut: true, offset: { x: 13.5, y: -0.5 }, transform: [row('X', -13.5), row('Y', 0)] }
    const d = 'M10 10L20 10'
    const { text, preview } = await make([{ d, cutPressure: 4, empty_Z: -3 }], { toolType: 2, params })
    expect(block(text).replace(/.*\n/, '')).toBe('G0 V-3\nG0 X23.5 Y9.5\nG0 V4\nG1 X33.5 F600\nG0 V-3')
    // The preview goes back to the design by these rows.
    expect(preview).toContain(`# transform=${JSON.stringify([row('X', -13.5), row('Y', 0.5)])}\nG0 X23.5 Y9.5\n`)
  })
})

describe('areas', () => {
  const tool = pen(cutter)
  const filled = { fillMode: 3, lineWidth: 0.3, lineOffset: 0.5, lineConnect: true, connectFactor: 1 }
  const rows = (from: number, to: number, left: number, right: number) =>
    Array.from({ length: Math.round((to - from) / 0.1) + 1 }, (_, i) => [left, from + i / 10, right, from + i / 10])

  // Both squares run the same way round, so only `evenodd` leaves the inner one empty. Rows begin
  // 0.3 inside an edge, at 10 + 0.3, because the pen keeps its `lineWidth` away from it.
  test.each([
    ['evenodd', rows(10.3, 14.7, 10.3, 29.7), rows(15.3, 24.7, 15.3, 24.7)],
    ['nonzero', rows(10.3, 29.7, 10.3, 29.7), []],
  ])('are filled by their rule: %s', async (rule, covered, hole) => {
    const d = square(10, 10, 20) + square(15, 15, 10)
    const { marks, text } = await make([{ ...filled, lineRangle: 90, d, rule }], { toolType: 3, tool })
    const marked = markedOn(marks.of('cut'))
    // Between two lines lies half their distance at most.
    expect(compareLines(marked, covered, 0.3).missing).toBe(0)
    if (hole.length) expect(compareLines(marked, hole, 0).missing).toBe(1)
    // At 0.5 apart, some 40 lines cross the square, so they must be joined for the pen to come
    // down three times at most.
    expect(text.match(/^G0 Z26/gm)!.length).toBeLessThan(4)
  })

  test('too thin for the pen: their outline; the edge when it is wanted', async () => {
    // At 0.4 across, neither shape has room for a pen that keeps 0.3 from both sides.
    const dot = square(10, 10, 0.4)
    const stem = 'M20 10h10v0.4h-10z'
    const thin = await make([{ ...filled, d: dot + stem }], { toolType: 3, tool })
    expect(compareLines(markedOn(thin.marks.of('cut')), linesOf(dot + stem))).toEqual(clean)
    // Upright lines would only dot a slanted stem.
    const slanted = await make([{ ...filled, lineRangle: 90, d: 'M20 20l5 17h0.72l-5 -17z' }], { toolType: 3, tool })
    // The stem is about 0.69 wide at right angles, barely more than twice 0.3. The line expected
    // here is its middle.
    expect(compareLines(markedOn(slanted.marks.of('cut')), [[20.4, 20.2, 25.3, 36.8]], 0.2).missing).toBe(0)
    // A spacing of 50 exceeds the square's 20, so filling lines cannot stand in for the border.
    const edged = await make([{ ...filled, useBorder: true, lineOffset: 50, d: square(10, 10, 20) }], {
      toolType: 4,
      tool,
    })
    expect(compareLines(markedOn(edged.marks.of('cut')), linesOf(square(10.3, 10.3, 19.4))).missing).toBe(0)
  })
})
