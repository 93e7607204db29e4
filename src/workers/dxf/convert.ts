import { Helper, type DxfEntity } from 'dxf'
import { closePaths } from '../algorithms/close-paths'
import { DxfToSvgConverter, MOST_COPIES } from './dxf-to-svg'
import { turnToFront } from './from-behind'
import { readInput, type ConvertedDxf, type DxfInput, type PreprocessedDxf } from './types'
import { unitSize } from './units'

/** Fails when the text is no drawing and the parser is "new"; the "old" one gives an empty text. */
export async function convertDxfToSvg(input: DxfInput): Promise<ConvertedDxf> {
  const { text, parser } = readInput(input)
  if (parser === 'old') return { svgStr: new DxfToSvgConverter().parse(text), unitScale: 1 }
  const reader = new Helper(text)
  mendBlocks(reader)
  return { svgStr: reader.toSVG(), unitScale: unitSize(reader.parsed.header.insUnits) }
}

export async function preprocessDxf(input: DxfInput): Promise<PreprocessedDxf> {
  const { svgStr, unitScale } = await convertDxfToSvg(input)
  return { svg: svgStr, res: closePaths(svgStr, readInput(input).precision / unitScale), unitScale }
}

/**
 * The reader would follow a block into itself for ever and repeat it as often as a file asks. It takes no account of
 * where a block inside one begins, nor of all that is mirrored.
 */
function mendBlocks({ parsed: { blocks, entities } }: Helper): void {
  const byName = new Map(blocks.map((block) => [block.name, block]))
  /** Entities that each block draws. */
  const sizes = new Map<string, number>()
  const mendAll = (
    all: DxfEntity[],
    path: readonly string[],
    { x: left = 0, y: top = 0 }: { x?: number; y?: number },
  ) => {
    let size = 0
    for (const entity of all) {
      const isMirrored = (entity.extrusionZ ?? 1) < 0
      if (entity.type !== 'INSERT') {
        if (isMirrored) turnToFront(entity).extrusionZ = 1
        size++
        continue
      }
      entity.x = (entity.x ?? 0) - (isMirrored ? -left : left)
      entity.y = (entity.y ?? 0) - top
      const copies = Math.max(1, entity.rowCount || 1) * Math.max(1, entity.columnCount || 1)
      size += (1 + mend(entity.block!, path)) * copies
    }
    return size
  }
  const mend = (name: string, around: readonly string[]): number => {
    const block = byName.get(name)
    if (!block) return 0
    if (!sizes.has(name)) {
      const path = [...around, name]
      block.entities = block.entities.filter(
        ({ type, block: inner = '' }) => type !== 'INSERT' || !path.includes(inner),
      )
      sizes.set(name, mendAll(block.entities, path, block))
    }
    return sizes.get(name)!
  }
  for (const { name } of blocks) mend(name, [])
  const copies = mendAll(entities, [], {}) - entities.length
  if (copies > MOST_COPIES) throw new Error('The drawing repeats its blocks too often')
}
