import { expect, test } from 'vitest'
import { coverFrame, moveSides } from './view'

const frame = { x: 100, y: 100, width: 200, height: 100 }

test('however a picture is moved and zoomed, it fills the frame', () => {
  const part = { x: 50, y: 0, width: 400, height: 400 }
  const cover = (x: number, y: number, scale: number) => Object.values(coverFrame({ x, y, scale }, part, frame))
  expect(cover(0, 0, 1)).toEqual([1, 0, 0])
  expect(cover(900, 900, 1)).toEqual([1, 50, 100])
  expect(cover(-900, -900, 1)).toEqual([1, -150, -200])
  // A picture that would be too small is as wide as the frame at least.
  expect(cover(100, 100, 0.25)).toEqual([0.5, 75, 50])
})

test('a dragged side stays within the picture and leaves room for the other', () => {
  const limits = { x: 50, y: 50, width: 300, height: 300 }
  const drag = (sides: [number, number], x: number, y: number) =>
    Object.values(moveSides(frame, sides, { x, y }, limits))
  expect(drag([1, 1], 20, -10)).toEqual([100, 100, 220, 90])
  expect(drag([-1, 0], -900, 40)).toEqual([50, 100, 250, 100])
  expect(drag([1, -1], -900, 900)).toEqual([100, 176, 24, 24])
  // A line of text may be lower than that: half of it can be taken away.
  const line = { x: 0, y: 0, width: 300, height: 12 }
  expect(Object.values(moveSides(line, [0, 1], { x: 0, y: -900 }, line))).toEqual([0, 0, 300, 6])
})
