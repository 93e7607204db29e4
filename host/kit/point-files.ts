import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { toCanvas, type TransformRow } from '@/common/transform-row'
import { countLines } from './count-lines'
import { placeAmong, valueBetween } from './place-among'
import { commentRecord, isVectorBlock, readProgram, type BlockConfig, type ProgramListener } from './program-reader'

const POINTS_PER_FILE = 20_000
/** Above this a tablet has no room for the toolpath: whole scan lines are left out, evenly. */
const MOST_SEGMENTS = 1_000_000
// Kinds of records
const LINE_SEGMENTS = 0
const WIDE_LINE = 3
/** Powers from here on are colours. */
const FIRST_COLOUR = 1001

/** What programs without rows for their axes say of them. */
interface Note {
  offset?: { x: number; y: number }
  keys?: [string, string]
  rm?: number
}

/** What pens and blades leave, as their elements' heads tell. Widths are millimetres, colours "#rrggbb". */
interface Stroke {
  color?: string
  lineWidth?: number
}

type Axis = Pick<TransformRow, 'factor' | 'offset' | 'taper'>

/** Writes a program's toolpath as point files `prefix0`, `prefix1`, ... and answers their number. */
export function writePointFiles(program: string, prefix: string): number {
  const folder = dirname(prefix)
  mkdirSync(folder, { recursive: true })
  for (const name of readdirSync(folder)) if (name.startsWith(basename(prefix))) rmSync(join(folder, name))
  const writer = new PointWriter(prefix, Math.min(1, MOST_SEGMENTS / Math.max(countLines(program), 1)))
  readProgram(program, writer)
  return writer.finish()
}

class PointWriter implements ProgramListener {
  private files = 0
  private count = 0
  private readonly places = new Float32Array(2 * POINTS_PER_FILE)
  private readonly distances = new Float32Array(POINTS_PER_FILE)
  private readonly powers = new Float32Array(POINTS_PER_FILE)
  private readonly commands = new Float32Array(POINTS_PER_FILE)

  private axes: [Axis, Axis] = [
    { factor: 1, offset: 0 },
    { factor: 1, offset: 0 },
  ]
  /** NaN until the first move: where the head comes from is not the program's. */
  private x = NaN
  private y = NaN
  private travelled = 0
  private fullPower = 1000
  private isVector = true
  /** From one dot of a picture to the next. */
  private dotWay = 0
  private shade = 0
  private lines = 0
  private isShown = true
  /** Lines are drawn in this colour, whatever their power. */
  private colour?: number
  /** 0 for lines as thin as the screen allows. */
  private lineWidth = 0

  constructor(
    private readonly prefix: string,
    /** Share of the scan lines that is shown. */
    private readonly share: number,
  ) {}

  comment(text: string): void {
    const rows = commentRecord<TransformRow[]>(text, 'transform')
    if (rows?.length === 2) this.axes = [rows[0], rows[1]]
    const { offset, keys, rm } = commentRecord<Note>(text, 'gc') ?? {}
    if (offset) this.axes.forEach((axis, i) => (axis.offset = -(i ? offset.y : offset.x)))
    // A print head's nozzles stand beside its axes.
    const { offset: nozzles } = commentRecord<Note>(text, 'inkConfig') ?? {}
    if (nozzles) this.axes = [nozzles.x, nozzles.y].map((offset) => ({ factor: 1, offset })) as [Axis, Axis]
    // The rotary's axis turns its own number of units for a millimetre.
    if (rm) keys?.forEach((key, i) => key === 'u' && (this.axes[i].factor = rm))
    const stroke = commentRecord<Stroke>(text, 'colorConfig') ?? commentRecord<Stroke>(text, 'cutConfig')
    const block = commentRecord<BlockConfig>(text, 'blockConfig')
    if (!stroke && !block) return
    this.isVector = !block || isVectorBlock(block)
    this.dotWay = this.isVector ? 0 : 1 / (block?.density || Infinity)
    this.fullPower = (this.isVector ? (block?.powerFactor ?? 1) * 1000 : block?.power?.[1]) || 1000
    this.isShown = true
    this.draw(stroke)
  }

  move(rapid: boolean, machineX: number, machineY: number, power: number): void {
    const [rowX, rowY] = this.axes
    const x = toCanvas(rowX, machineX)
    const y = toCanvas(rowY, rowY.taper ? machineY * shareAt(rowY.taper, machineX) : machineY)
    const { x: fromX, y: fromY, travelled } = this
    this.x = x
    this.y = y
    if (Number.isNaN(fromX)) return
    const way = Math.hypot(x - fromX, y - fromY)
    this.travelled += way
    if (rapid && !this.isVector && this.share < 1) {
      const line = this.lines++
      this.isShown = Math.floor((line + 1) * this.share) > Math.floor(line * this.share)
    }
    if (!this.isShown) return
    // Between the dots of a picture it is dark for less than a dot's way: from afar that has the shade of the dots.
    const isBetweenDots = !rapid && !power && way < 0.95 * this.dotWay
    if (!isBetweenDots) this.shade = this.colour ?? Math.min(Math.round((power / this.fullPower) * 1000), 1000)
    const { shade } = this
    // A wide line goes on from its last point.
    if (!this.lineWidth || !this.count) this.addPoint(fromX, fromY, travelled, shade, rapid)
    this.addPoint(x, y, this.travelled, shade, rapid)
    if (this.count === POINTS_PER_FILE) this.writeFile()
  }

  private draw(stroke?: Stroke): void {
    const { lineWidth = 0, color = '#000000' } = stroke ?? {}
    if (this.count && lineWidth !== this.lineWidth) this.writeFile()
    this.lineWidth = lineWidth
    this.colour = stroke && FIRST_COLOUR + (Number.parseInt(color.slice(1), 16) || 0)
  }

  finish(): number {
    if (this.count) this.writeFile()
    return this.files
  }

  private addPoint(x: number, y: number, distance: number, power: number, rapid: boolean): void {
    const i = this.count++
    this.places[2 * i] = x
    this.places[2 * i + 1] = y
    this.distances[i] = distance
    this.powers[i] = power
    this.commands[i] = rapid ? 0 : 1
  }

  private writeFile(): void {
    const n = this.count
    const record = new Float32Array(5 * n + 2)
    record.set(this.places.subarray(0, 2 * n))
    record.set(this.distances.subarray(0, n), 2 * n)
    record.set(this.powers.subarray(0, n), 3 * n)
    record.set(this.commands.subarray(0, n), 4 * n)
    record[5 * n] = this.lineWidth ? WIDE_LINE : LINE_SEGMENTS
    record[5 * n + 1] = this.lineWidth
    writeFileSync(`${this.prefix}${this.files++}`, new Uint8Array(record.buffer))
    this.count = 0
  }
}

function shareAt(taper: [place: number, share: number][], place: number): number {
  return valueBetween(
    placeAmong(place, taper.length, (index) => taper[index][0]),
    (index) => taper[index][1],
  )
}
