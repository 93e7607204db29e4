import { Helper } from 'dxf'
import { closePaths } from '../algorithms/close-paths'
import { DxfToSvgConverter } from './dxf-to-svg'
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

/** The reader would follow a block into itself for ever, and takes no account of where a block inside one begins. */
function mendBlocks({ parsed: { blocks } }: Helper): void {
  const byName = new Map(blocks.map((block) => [block.name, block]))
  const done = new Set<string>()
  const mend = (name: string, around: readonly string[]) => {
    const block = byName.get(name)
    if (!block || done.has(name)) return
    const path = [...around, name]
    block.entities = block.entities.filter(({ type, block: inner = '' }) => type !== 'INSERT' || !path.includes(inner))
    for (const entity of block.entities) {
      if (entity.type !== 'INSERT') continue
      mend(entity.block!, path)
      entity.x = (entity.x ?? 0) - (block.x ?? 0)
      entity.y = (entity.y ?? 0) - (block.y ?? 0)
    }
    done.add(name)
  }
  for (const { name } of blocks) mend(name, [])
}
