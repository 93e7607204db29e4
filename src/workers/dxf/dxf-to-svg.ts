import { addBoundsToBounds, boundsToRectangle, emptyBounds, type Rect } from '@/geometry/bounds'
import { chainMatrices, createMatrix, rotationAbout, translation, type Matrix2D } from '@/geometry/matrix'
import type { PathData } from '@/geometry/path/path-data'
import { numberedColour, writeColour } from './colours'
import { nameOf, readDrawing, type Block, type Drawing, type Layer } from './drawing'
import { isFromBehind, MIRROR, outlineOf } from './outline'
import type { DxfRecord } from './records'
import type { ConvertedDxf } from './types'
import { namedUnitSize, unitSize, workshopUnitSize } from './units'

/** Blocks in blocks beyond this are a drawing at fault. */
const DEEPEST_BLOCK = 32
/** A small file can ask for 30,000 rows and columns. */
const MOST_COPIES = 100_000
/** Larger numbers are mistakes, whatever the unit. */
const FARTHEST = 1e12
/** Millimetres: browsers lose their way in larger pages. */
const LARGEST_PAGE = 1e7
/** Size below which a shape is a point for everybody, as a share of the largest one's. */
const LEAST_PART = 1e-5

/** Entities that can't be burnt as lines, with the names that the notice has for them. */
const LEFT_OUT: Record<string, string> = {
  TEXT: 'texts',
  MTEXT: 'texts',
  ATTRIB: 'texts',
  ACAD_TABLE: 'texts',
  DIMENSION: 'dimensions',
  LEADER: 'dimensions',
  MULTILEADER: 'dimensions',
  IMAGE: 'linked_pictures',
  PDFUNDERLAY: 'linked_pictures',
  DWFUNDERLAY: 'linked_pictures',
  DGNUNDERLAY: 'linked_pictures',
  '3DFACE': 'surfaces',
  '3DSOLID': 'surfaces',
  BODY: 'surfaces',
  REGION: 'surfaces',
  MESH: 'surfaces',
  SURFACE: 'surfaces',
  POINT: 'points',
}
/** A net of corners in space. */
const NET = 16 | 64

const INVISIBLE = 1
const IN_BLOCK = 0
const OF_LAYER = 256
const BLACK = 0

const AREAS = new Set(['SOLID', 'TRACE', 'HATCH', 'MPOLYGON'])

/** A shape in the drawing's unit, with y downwards. */
interface Shape {
  path: PathData
  colour: number
  dashes: readonly number[]
  /** Has no line of its own. */
  isArea: boolean
}

/** Attributes that an entity takes over from the blocks around it. */
interface Surroundings {
  matrix: Matrix2D
  layer: string
  colour: number
  lineType: string
  /** Names of the blocks, the outermost first. */
  blocks: readonly string[]
}

interface WriteOptions {
  /** Keeps splines as curves, and takes every unit for what it is, however large. */
  isPrecise: boolean
  /** Stands in for the unit that the drawing names. */
  unit?: string
}

/** Writes a drawing as an SVG document in millimetres that begins at zero. */
export function writeDrawing(text: string, { isPrecise, unit }: WriteOptions): ConvertedDxf {
  const drawing = readDrawing(text)
  const around = { matrix: createMatrix(1, 0, 0, -1), layer: '0', colour: BLACK, lineType: '', blocks: [] }
  const collector = new ShapeCollector(drawing, isPrecise)
  const isOnPaper = (entity: DxfRecord) => entity.number(67, 0) === 1
  collector.addAll(
    drawing.entities.filter((entity) => !isOnPaper(entity)),
    around,
  )
  // The sheet for the printer only frames the drawing once more, unless it is all that there is.
  if (!collector.shapes.length) collector.addAll(drawing.entities.filter(isOnPaper), around)
  const size = unit ? namedUnitSize(unit) : (isPrecise ? unitSize : workshopUnitSize)(drawing.unit)
  const { shapes, leftOut } = collector
  const seen = withoutPoints(shapes)
  if (seen.length < shapes.length) leftOut.add('points')
  return { svg: writeShapes(seen, size), leftOut: [...leftOut] }
}

/** A point may lie anywhere, also far beside the drawing: it counts neither for the page nor for what is seen on it. */
function withoutPoints(shapes: readonly Shape[]): readonly Shape[] {
  const sizes = shapes.map((shape) => longerSide(boundsOf([shape])))
  const least = LEAST_PART * sizes.reduce((largest, size) => Math.max(largest, size), 0)
  return shapes.filter((_, i) => sizes[i] > least)
}

class ShapeCollector {
  readonly shapes: Shape[] = []
  readonly leftOut = new Set<string>()
  private copies = 0

  constructor(
    private readonly drawing: Drawing,
    private readonly hasCurves: boolean,
  ) {}

  addAll(entities: readonly DxfRecord[], around: Surroundings): void {
    for (const entity of entities) this.add(entity, around)
  }

  private add(entity: DxfRecord, around: Surroundings): void {
    const { drawing, shapes, leftOut } = this
    const named = nameOf(entity, 8, '0')
    const name = named === '0' ? around.layer : named
    const layer = drawing.layers.get(name)
    if (entity.number(60, 0) === INVISIBLE || layer?.isFrozen) return
    const colour = colourOf(entity, layer, around)
    const lineType = lineTypeOf(entity, layer, around)
    if (entity.type === 'INSERT') return this.addBlock(entity, { ...around, layer: name, colour, lineType })
    if (layer?.isOff) return
    const isNet = entity.type === 'POLYLINE' && (entity.number(70, 0) & NET) > 0
    const path = isNet ? undefined : outlineOf(entity, this.hasCurves)?.transform(around.matrix)
    const kind = isNet ? 'surfaces' : LEFT_OUT[entity.type]
    if (kind) leftOut.add(kind)
    if (!path) return
    if (!path.commands.length || !isWithinReach(path)) {
      leftOut.add('damaged')
      return
    }
    const { matrix } = around
    const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c))
    const dashScale = scale * drawing.lineTypeScale * entity.number(48, 1)
    const dashes = (drawing.lineTypes.get(lineType) ?? []).map((length) => Math.abs(length) * dashScale)
    shapes.push({ path, colour, dashes, isArea: AREAS.has(entity.type) })
  }

  private addBlock(insert: DxfRecord, around: Surroundings): void {
    const name = nameOf(insert, 2)
    const block = this.drawing.blocks.get(name)
    if (!block || block.isLinked) this.leftOut.add('blocks')
    if (!block || around.blocks.includes(name) || around.blocks.length >= DEEPEST_BLOCK) {
      console.warn(`block ${name} is ${block ? 'part of itself' : 'missing'}`)
      return
    }
    const rows = Math.max(1, insert.number(71, 1) || 1)
    const columns = Math.max(1, insert.number(70, 1) || 1)
    for (let row = 0; row < rows; row++)
      for (let column = 0; column < columns; column++) {
        this.copies += 1 + block.entities.length
        if (this.copies > MOST_COPIES) throw new Error('The drawing repeats its blocks too often')
        const matrix = chainMatrices(placeOf(insert, block, row, column), around.matrix)
        this.addAll(block.entities, { ...around, matrix, blocks: [...around.blocks, name] })
      }
  }
}

function colourOf(entity: DxfRecord, layer: Layer | undefined, around: Surroundings): number {
  const number = entity.number(62, OF_LAYER)
  if (entity.text(420) !== undefined) return entity.number(420)
  if (number === IN_BLOCK) return around.colour
  return number === OF_LAYER ? (layer?.colour ?? BLACK) : numberedColour(number)
}

function lineTypeOf(entity: DxfRecord, layer: Layer | undefined, around: Surroundings): string {
  const name = nameOf(entity, 6, 'BYLAYER')
  if (name === 'BYBLOCK') return around.lineType
  return name === 'BYLAYER' ? (layer?.lineType ?? '') : name
}

/** The distances between copies turn with the block, but don't grow with it. */
function placeOf(insert: DxfRecord, { base }: Block, row: number, column: number): Matrix2D {
  const { x, y } = insert.point(10)
  const angle = (insert.number(50, 0) * Math.PI) / 180
  const steps = [
    translation(-(base.x || 0), -(base.y || 0)),
    createMatrix(insert.number(41, 1) || 1, 0, 0, insert.number(42, 1) || 1),
    translation(column * insert.number(44, 0), row * insert.number(45, 0)),
    rotationAbout({ x: 0, y: 0 }, angle),
    translation(x, y),
  ]
  return [...steps, ...(isFromBehind(insert) ? [MIRROR] : [])].reduce(chainMatrices)
}

/** Things without numbers, and those with senseless ones, are not there for anybody. */
const isWithinReach = ({ commands }: PathData): boolean =>
  commands.every(({ values = [] }) => values.every((value) => Math.abs(value) < FARTHEST))

function boundsOf(shapes: readonly Shape[]): Rect {
  const bounds = emptyBounds()
  for (const { path } of shapes) addBoundsToBounds(bounds, path.getApproximateBounds().bounds)
  return boundsToRectangle(bounds)
}

const longerSide = ({ width, height }: Rect) => Math.max(width, height)

/** `size` is that of the drawing's unit in millimetres. */
function writeShapes(shapes: readonly Shape[], size: number): string {
  const page = boundsOf(shapes)
  const { x, y, width, height } = page
  const scale = Math.min(size, LARGEST_PAGE / longerSide(page))
  const matrix = createMatrix(scale, 0, 0, scale, -x * scale, -y * scale)
  const body = shapes.map(({ path, colour, dashes, isArea }) => {
    const paint = isArea ? `fill:${writeColour(colour)};fill-rule:evenodd` : `stroke:${writeColour(colour)}`
    const pattern = dashes.length && !isArea ? `;stroke-dasharray:${dashes.map((length) => length * scale)}` : ''
    return `<path style="${paint}${pattern}" d="${path.transform(matrix, { fractionPrecision: 5 })}"/>`
  })
  const [right, bottom] = [width * scale, height * scale]
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${right}mm" height="${bottom}mm" ` +
    `viewBox="0 0 ${right} ${bottom}" fill="none" stroke-width="0.5">${body.join('')}</svg>`
  )
}
