/*
 * Checks the layout and the colours of packed tiles, first for the whole picture, then for what
 * changed after a revision.
 */
import { expect, test } from 'vitest'
import { BEAM, Marks } from '../motion/marks'
import { packTiles } from './tiles'

test('inks mix on the bed, what is burnt covers them, and only what has changed is sent', () => {
  const marks = new Marks()
  const fill = (medium: string, left: number, right: number) =>
    marks.of(medium).add({ left, top: 0, right, bottom: 2 }, new Float32Array(2 * (right - left)).fill(255))
  marks.of(BEAM).burnLine(30_000, 0, 31_000, 0, 1000)
  const { revision } = marks
  fill('ink #00ffff', 0, 6)
  fill('ink #ffff00', 2, 6)
  fill(BEAM, 4, 6)
  expect(packTiles(marks, 0)).toHaveLength(8 + 2 * (8 + 128 * 128 * 4))
  const tiles = packTiles(marks, revision)
  expect(tiles).toHaveLength(8 + 8 + 128 * 128 * 4)
  // After 16 bytes of revision, column and row come the pixels: cyan, cyan with yellow as green,
  // charcoal over both, and one untouched.
  expect([...tiles.subarray(16, 32)]).toEqual([0, 255, 255, 255, 0, 255, 0, 255, 26, 16, 12, 255, 0, 0, 0, 0])
})
