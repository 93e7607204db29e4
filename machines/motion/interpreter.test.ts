/*
 * Replays short programs on a bed of 100 by 100 mm and holds the marks, faults and seconds that
 * come out against worked values. Programs run against a family without words unless a test adds
 * rules, and marks are compared with design lines in millimetres.
 */
import { expect, test } from 'vitest'
import { compareLines, markedOn } from './compare'
import type { Family } from './family'
import { replayProgram, type ReplayOptions } from './replay'
import type { Tool } from './tool'

const area = { width: 100, height: 100 }
const run = (program: string, family: Partial<Family> = {}, more: Partial<ReplayOptions> = {}) =>
  replayProgram(program, { family: { words: {}, ...family }, area, ...more })
const line = (...places: number[]) => [places]

test('words do what the family says, and others nothing', () => {
  const family: Family = {
    waits: { beam: true },
    words: {
      M141: (program) => {
        program.beam = true
      },
      G28: (program) => program.home(),
    },
    origin: { x: 10, y: 5 },
  }
  // The way to X5 stays dark because M141 comes after it; with the origin at 10, 5 only 15 to 19
  // on X is burnt.
  const program = 'M3 S1\nG21\nM32U1000\nG0 X1 Y1\nG1 X5 S500 F600\nM141\nG1 X9\nG0 S0\nG28\n'
  const { marks, faults } = run(program, family)
  expect(faults).toEqual([])
  expect(compareLines(markedOn(marks), line(15, 6, 19, 6))).toEqual({ stray: 0, missing: 0 })
})

test('further axes take their time when they move alone, and a turned piece is unrolled', () => {
  // At 10 mm a second the ways are 10, 5 and 5 mm; without G92, Z would already stand at 5 and the
  // last take no time.
  expect(run('G0 Z10 F600\nG91\nG0 Z-5\nG90\nG92 Z0\nG0 Z5\n').seconds).toBeCloseTo(2)
  const note = '# gc={"keys":["u","x"],"rm":-0.5}\n'
  // U-30 divided by -0.5 gives 60 mm of surface, so Y runs from 40 to 100.
  const { marks, faults } = run(`${note}G0 Y40\nG0 X10 U0\nG1 U-30 S500 F6000\nG1 X20\nG0 S0\n`)
  expect(faults).toEqual([])
  expect(compareLines(markedOn(marks), line(10, 40, 10, 100, 20, 100))).toEqual({ stray: 0, missing: 0 })
})

test('a beam out of focus marks pale, also where the material rises under it', () => {
  const focus = { sharpAt: (height: number) => 25 - height, depth: 2 }
  const program = 'G0 X10 Y10 Z25\nG1 X30 S1000 F6000\nG0 S0\n'
  const { marks } = run(program, { focus }, { material: (x) => (x < 20 ? 0 : 2) })
  expect(marks.at(15, 10)).toBe(255)
  // Here the beam is 2 mm off, which equals the depth: half of 1000 is left, and 127.5 rounds to
  // 128.
  expect(marks.at(25, 10)).toBe(128)
})

test('a tool marks in its own medium and in its own way', () => {
  // A pen that draws 1 mm beside the axis while it is down.
  const pen: Tool = {
    // Places are in micrometres; the pen must be down at both ends of a way.
    move: (from, to) =>
      to.Z < 5000 || from.Z < 5000
        ? undefined
        : (marks, start, end) => {
            const at = (share: number) => from.X + (to.X - from.X) * share
            marks.of('pen').burnLine(at(start), from.Y + 1000, at(end), to.Y + 1000, 1000)
          },
  }
  const words: Family['words'] = {
    M6: (program) => {
      program.tool = pen
    },
  }
  const { marks } = run('M6\nG0 X10 Y10\nG0 Z5\nG1 X20 F600\nG1 X30\nG0 Z0\nG0 X40\n', { words })
  expect(marks.media).toEqual(['pen'])
  expect(compareLines(markedOn(marks), line(10, 11, 30, 11))).toEqual({ stray: 0, missing: 0 })
  // The marks from 20 to 30 stray, and 20 of the 30 mm of design are missing, slightly less by the
  // tolerance at the corner.
  expect(compareLines(markedOn(marks), line(10, 11, 20, 11, 20, 31))).toEqual({
    stray: expect.closeTo(0.5, 1),
    missing: expect.closeTo(0.66, 1),
  })
})
