/*
 * Checks `designAround` against the code that turns a round piece: a tapered piece is fitted from
 * made-up measurements, and for nine places on it the turn that brings the place on top must equal
 * the turn for its design point. Both kinds of arc length are tried.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { fitCylinder } from '../../../../host/kit/surface/cylinders'
import { RoundPiece } from '../../../../host/kit/surface/round-piece'
import type { Section } from '../cylinder'
import { designAround, type SlopedPoint } from './surface-grid'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-cylinder-'))
afterAll(() => rmSync(folder, { recursive: true }))

test.each([false, true])(
  'around a tapered piece the design is shown where it is burnt; same length: %s',
  async (useSameArc) => {
    // Three sections 20 mm apart, with radii 20, 19 and 18 around an axis at y 60 and height 0.
    // For column 0 and side -10 the height is the root of 400 - 100, about 17.32.
    const columns = [0, 1, 2].map((column) =>
      [-10, -4, 2, 8].map((side) => ({ x: 20 * column, y: 60 + side, z: Math.sqrt((20 - column) ** 2 - side ** 2) })),
    )
    const [measureJson, surfJson, cylJson] = ['measure', 'surface', 'sections'].map((name) => join(folder, name))
    writeFileSync(measureJson, JSON.stringify(columns))
    await fitCylinder({ measureJson, surfJson, cylJson })
    const lines: SlopedPoint[][] = JSON.parse(readFileSync(surfJson, 'utf8'))
    const sections: Section[] = JSON.parse(readFileSync(cylJson, 'utf8'))

    const designAt = designAround(lines, sections, useSameArc)
    const row = { originalKey: 'P1', targetKey: 'X', factor: 1, offset: 0 }
    const rows = [row, { ...row, originalKey: 'P2', targetKey: 'U' }]
    const piece = new RoundPiece(sections, { rows, headAt: (height) => height, useSameArc })
    // Travel for one whole turn: the girth of the first section, with the same factor of 1000 as
    // the design points below.
    const turn = piece.standAt(0, 0).second - piece.standAt(0, 2000 * Math.PI * sections[0].r).second
    for (const line of [0, 1, 2])
      for (const index of [30, 60, 75]) {
        const { x, y } = designAt(line, index)
        const point = lines[line][index]
        const { y: middle, z: height } = sections[line]
        // The piece turns until the place lies on top.
        const angle = Math.atan2(point.y - middle, point.z - height)
        const { second } = piece.standAt(x * 1000, y * 1000)
        // Both sides are parts of a turn, and may differ by less than 0.0005.
        expect(second / Math.abs(turn)).toBeCloseTo(angle / 2 / Math.PI, 3)
      }
  },
)
