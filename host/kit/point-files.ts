import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { toCanvas, type TransformRow } from '@/common/transform-row'
import { countLines } from './count-lines'
import { placeAmong, valueBetween } from './place-among'
import { commentRecord, isVectorBlock, readProgram, type BlockConfig, type ProgramListener } from './program-reader'

const POINTS_PER_FILE = 20_000
/** Above this, tablets have no room for all pixels of a picture, and screens don't show them: it is drawn coarser. */
const MOST_PIXELS = 500_000
/** Between scan lines that don't touch each other the paper would show as stripes. */
const OVERLAP = 1.02
// Kinds of records
const LINE_SEGMENTS = 0
const SCAN_LINES = 2
const WIDE_LINE = 3
/** Powers from here on are colours. */
const FIRST_COLOUR = 1001

/** Note about the axes in programs that have no rows for them. */
interface Note {
  offset?: { x: number; y: number }
  keys?: [string, string]
  rm?: number
}

/** Line that a pen or a blade leaves, as its element's head tells. Widths are millimetres, colours "#rrggbb". */
interface Stroke {
  color?: string
  lineWidth?: number
}

type Axis = Pick<TransformRow, 'factor' | 'offset' | 'taper'>

interface Place {
  readonly x: number
  readonly y: number
  /** Distance that the head has covered by then. */
  readonly travelled: number
}

/** Writes a program's toolpath as point files `prefix0`, `prefix1`, ... and answers their number. */
export function writePointFiles(program: string, prefix: string): number {
  const folder = dirname(prefix)
  mkdirSync(folder, { recursive: true })
  for (const name of readdirSync(folder)) if (name.startsWith(basename(prefix))) rmSync(join(folder, name))
  const files = new PointFiles(prefix)
  const toolpath = new Toolpath(files, Math.max(1, Math.ceil(Math.sqrt(countLines(program) / MOST_PIXELS))))
  readProgram(program, toolpath)
  toolpath.endPixel()
  return files.finish()
}

/** Follows the head over the canvas, and tells what it leaves there. */
class Toolpath implements ProgramListener {
  private axes: [Axis, Axis] = [
    { factor: 1, offset: 0 },
    { factor: 1, offset: 0 },
  ]
  /** Last place of the head; none at first, for the way to the beginning is not the program's. */
  private place?: Place
  /** Place up to which the way is drawn: beyond the head after a dot, short of it before one. */
  private drawn?: Place
  private fullPower = 1000
  /** Lines are drawn in this colour, whatever their power. */
  private colour?: number

  /** The way from one dot of a picture to the next; 0 where there is none. */
  private dotWay = 0
  /** Length of the dark parts before and behind a dot that is shorter than its way. */
  private margin = 0
  private lines = 0
  private isShown = true
  /** Moves along a scan line that are drawn as one, and how much ink they need. */
  private pixel?: { from: Place; to: Place; ink: number }

  constructor(
    private readonly files: PointFiles,
    /** Number of a picture's dots that are drawn as one, in either direction. */
    private readonly coarseness: number,
  ) {}

  comment(text: string): void {
    const rows = commentRecord<TransformRow[]>(text, 'transform')
    if (rows?.length === 2) this.axes = [rows[0], rows[1]]
    const { offset, keys, rm } = commentRecord<Note>(text, 'gc') ?? {}
    if (offset)
      this.axes.forEach((axis, i) => {
        axis.offset = -(i ? offset.y : offset.x)
      })
    // A print head's nozzles stand beside its axes.
    const { offset: nozzles } = commentRecord<Note>(text, 'inkConfig') ?? {}
    if (nozzles) this.axes = [nozzles.x, nozzles.y].map((offset) => ({ factor: 1, offset })) as [Axis, Axis]
    // The rotary's axis turns its own number of units for a millimetre.
    if (rm && keys?.includes('u')) this.axes[keys.indexOf('u')].factor = rm
    const stroke = commentRecord<Stroke>(text, 'colorConfig') ?? commentRecord<Stroke>(text, 'cutConfig')
    const block = commentRecord<BlockConfig>(text, 'blockConfig')
    if (stroke || block) this.begin(stroke, block)
  }

  private begin({ color = '#000000', lineWidth = 0 }: Stroke = {}, block?: BlockConfig): void {
    this.endPixel()
    const isVector = !block || isVectorBlock(block)
    this.dotWay = isVector ? 0 : 1 / (block.density || Infinity)
    this.margin = 0
    this.fullPower = (isVector ? (block?.powerFactor ?? 1) * 1000 : block.power?.[1]) || 1000
    this.colour = block ? undefined : FIRST_COLOUR + (Number.parseInt(color.slice(1), 16) || 0)
    this.isShown = true
    if (this.dotWay) this.files.use(SCAN_LINES, this.dotWay * this.coarseness * OVERLAP)
    else this.files.use(lineWidth ? WIDE_LINE : LINE_SEGMENTS, lineWidth)
  }

  move(isRapid: boolean, machineX: number, machineY: number, power: number): void {
    const [rowX, rowY] = this.axes
    const x = toCanvas(rowX, machineX)
    const y = toCanvas(rowY, rowY.taper ? machineY * shareAt(rowY.taper, machineX) : machineY)
    const { place, drawn: from, dotWay, coarseness } = this
    const way = place ? Math.hypot(x - place.x, y - place.y) : 0
    const head = { x, y, travelled: (place?.travelled ?? 0) + way }
    this.place = head
    if (from && isRapid && dotWay) {
      this.endPixel()
      const line = this.lines++
      this.isShown = line % coarseness === 0
    }
    if (!from || !this.isShown) {
      this.drawn = head
      return
    }
    // A dot is burnt only in the middle of its way, but from afar it gives its shade to all of that.
    if (power && way < 0.95 * dotWay) this.margin = (dotWay - way) / 2
    const isBetweenDots = !isRapid && !power && this.margin > 0 && way < 2 * this.margin + dotWay / 2
    if (isBetweenDots) return
    const to = isRapid ? head : placeBeyond(from, head, power ? this.margin : -this.margin)
    this.drawn = to
    const shade = this.colour ?? Math.min(Math.round((power / this.fullPower) * 1000), 1000)
    const length = Math.hypot(to.x - from.x, to.y - from.y)
    const isLong = length >= dotWay * coarseness
    if (isRapid || isLong || coarseness === 1) {
      this.endPixel()
      return this.files.addMove(from, to, shade, isRapid)
    }
    this.pixel ??= { from, to, ink: 0 }
    this.pixel.to = to
    this.pixel.ink += shade * length
    if (to.travelled - this.pixel.from.travelled >= dotWay * coarseness) this.endPixel()
  }

  endPixel(): void {
    if (!this.pixel) return
    const { from, to, ink } = this.pixel
    this.pixel = undefined
    this.files.addMove(from, to, Math.round(ink / (to.travelled - from.travelled || 1)), false)
  }
}

/** Fills one file after the other. */
class PointFiles {
  private files = 0
  private count = 0
  private readonly places = new Float32Array(2 * POINTS_PER_FILE)
  private readonly distances = new Float32Array(POINTS_PER_FILE)
  private readonly powers = new Float32Array(POINTS_PER_FILE)
  private readonly commands = new Float32Array(POINTS_PER_FILE)
  private kind = LINE_SEGMENTS
  /** 0 for lines as thin as the screen allows. */
  private lineWidth = 0
  private last?: Place

  constructor(private readonly prefix: string) {}

  /** Sets the kind and width of lines from now on. */
  use(kind: number, lineWidth: number): void {
    if (this.count && (kind !== this.kind || lineWidth !== this.lineWidth)) this.write()
    this.kind = kind
    this.lineWidth = lineWidth
  }

  addMove(from: Place, to: Place, power: number, isRapid: boolean): void {
    // Lines with a width go on from their last point; over what is left out they go unseen.
    if (this.kind === LINE_SEGMENTS || !this.count) this.addPoint(from, power, isRapid)
    else if (from !== this.last) this.addPoint(from, 0, false)
    this.addPoint(to, power, isRapid)
    this.last = to
    // The next move may bring two points.
    if (this.count + 2 > POINTS_PER_FILE) this.write()
  }

  finish(): number {
    if (this.count) this.write()
    return this.files
  }

  private addPoint({ x, y, travelled }: Place, power: number, isRapid: boolean): void {
    const i = this.count++
    this.places[2 * i] = x
    this.places[2 * i + 1] = y
    this.distances[i] = travelled
    this.powers[i] = power
    this.commands[i] = isRapid ? 0 : 1
  }

  private write(): void {
    const n = this.count
    const record = new Float32Array(5 * n + 2)
    record.set(this.places.subarray(0, 2 * n))
    record.set(this.distances.subarray(0, n), 2 * n)
    record.set(this.powers.subarray(0, n), 3 * n)
    record.set(this.commands.subarray(0, n), 4 * n)
    record[5 * n] = this.kind
    record[5 * n + 1] = this.lineWidth
    writeFileSync(`${this.prefix}${this.files++}`, new Uint8Array(record.buffer))
    this.count = 0
  }
}

/** The place that lies so far behind the end of a way, or before it where the distance is negative. */
function placeBeyond(from: Place, to: Place, distance: number): Place {
  const share = distance / (Math.hypot(to.x - from.x, to.y - from.y) || 1)
  return {
    x: to.x + share * (to.x - from.x),
    y: to.y + share * (to.y - from.y),
    travelled: to.travelled + distance,
  }
}

function shareAt(taper: [place: number, share: number][], place: number): number {
  return valueBetween(
    placeAmong(place, taper.length, (index) => taper[index][0]),
    (index) => taper[index][1],
  )
}
