import type { Point } from '@/geometry/points'
import { numberedColour } from './colours'
import { readRecords, type DxfRecord } from './records'

export interface Layer {
  colour: number
  lineType: string
  isOff: boolean
  /** Hides the blocks that are placed on it, too. */
  isFrozen: boolean
}

export interface Block {
  /** The place that comes to lie where the block is placed. */
  base: Point
  /** Shapes that are drawn, and blocks that are placed. */
  entities: DxfRecord[]
  /** Stands for another file. */
  isLinked: boolean
}

const LINKED = 4 | 8

/** Names are the same in small and capital letters: they are kept in capitals. */
export interface Drawing {
  unit: number
  lineTypeScale: number
  /** Lengths of dashes, and of gaps below zero. */
  lineTypes: Map<string, number[]>
  layers: Map<string, Layer>
  blocks: Map<string, Block>
  entities: DxfRecord[]
}

export const nameOf = (record: DxfRecord, code: number, missing = ''): string =>
  (record.text(code) ?? missing).toUpperCase()

export function readDrawing(text: string): Drawing {
  const drawing: Drawing = {
    unit: 0,
    lineTypeScale: 1,
    lineTypes: new Map(),
    layers: new Map(),
    blocks: new Map(),
    entities: [],
  }
  let section = ''
  let place = drawing.entities
  for (const record of readRecords(text)) {
    if (record.type === 'SECTION') {
      section = nameOf(record, 2)
      place = drawing.entities
      if (section === 'HEADER') readHeader(record, drawing)
    } else if (section === 'TABLES') readTable(record, drawing)
    else if (record.type === 'BLOCK') {
      place = []
      drawing.blocks.set(nameOf(record, 2), {
        base: record.point(10),
        entities: place,
        isLinked: (record.number(70, 0) & LINKED) > 0,
      })
    } else if (section === 'BLOCKS' || section === 'ENTITIES') addEntity(record, place)
  }
  return drawing
}

function readHeader({ groups }: DxfRecord, drawing: Drawing): void {
  const read = (name: string) => parseFloat(groups[groups.findIndex(({ value }) => value === name) + 1]?.value)
  drawing.unit = read('$INSUNITS') || 0
  drawing.lineTypeScale = read('$LTSCALE') || 1
}

function readTable(record: DxfRecord, { layers, lineTypes }: Drawing): void {
  if (record.type === 'LTYPE') lineTypes.set(nameOf(record, 2), record.numbers(49))
  if (record.type !== 'LAYER') return
  const colour = record.number(62, 7)
  layers.set(nameOf(record, 2), {
    colour: record.number(420, numberedColour(Math.abs(colour))),
    lineType: nameOf(record, 6),
    isOff: colour < 0,
    isFrozen: (record.number(70, 0) & 1) > 0,
  })
}

function addEntity(record: DxfRecord, entities: DxfRecord[]): void {
  if (record.type === 'VERTEX') entities.at(-1)?.corners.push(record)
  else entities.push(record)
}
