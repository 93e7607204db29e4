import { inkRowLength, INKS, readDotFile, type DotFile } from '@/common/dot-file'
import { CELL_MICROMETRES } from './burn-picture'
import type { Family } from './family'
import type { Marks } from './marks'
import type { AxisPlaces, Marking, Tool } from './tool'

/** Their names on the bed. */
const MEDIA: Record<(typeof INKS)[number], string> = {
  cyan: 'ink #00ffff',
  magenta: 'ink #ff00ff',
  yellow: 'ink #ffff00',
  black: 'ink #000000',
}

/** Size of a dot (µm): at the usual density they lie without a gap. */
const DOT = { width: 25_400 / 635, height: 25_400 / 1212 }
/** The shade that it gives to a cell. */
const FULL_DOT = (255 * DOT.width * DOT.height) / CELL_MICROMETRES ** 2

/**
 * The word that rules a print head: 3 loads a file that came with the job, 5 makes the next way along X print it.
 * `nozzles` is where the top of the stripe lies, in millimetres from the axes.
 */
export function printWord(nozzles = { x: 0, y: 0 }): Family['words'][string] {
  return (program, { S }, line) => {
    const head = program.tool instanceof InkHead ? program.tool : new InkHead(nozzles)
    program.tool = head
    if (S === 3) {
      const [, name = ''] = /D\s*([\w.-]+)/i.exec(line.slice(line.search(/S\s*3/i))) ?? []
      const file = program.files?.(name)
      if (!file) return program.refuse(`has no "${name}" to print`)
      try {
        head.load(readDotFile(file))
      } catch (error) {
        program.refuse(`cannot print "${name}": ${(error as Error).message}`)
      }
    } else if (S === 5 && !head.arm()) program.refuse('prints without dots')
  }
}

class InkHead implements Tool {
  private dots?: DotFile
  private isArmed = false

  constructor(private readonly nozzles: { x: number; y: number }) {}

  load(dots: DotFile) {
    this.dots = dots
    this.isArmed = false
  }

  arm(): boolean {
    this.isArmed = !!this.dots
    return this.isArmed
  }

  move(from: AxisPlaces, to: AxisPlaces): Marking | undefined {
    const { dots, nozzles } = this
    if (!this.isArmed || !dots || from.X === to.X) return undefined
    this.isArmed = false
    const left = Math.min(from.X, to.X) + nozzles.x * 1000
    const top = from.Y + nozzles.y * 1000
    const way = Math.abs(to.X - from.X)
    const columnAt = (distance: number) =>
      Math.min(Math.max(Math.ceil((distance / 1000 - dots.left) / dots.pitchX), 0), dots.columns)
    return (marks, start, end) => {
      const [first, last] = from.X < to.X ? [start, end] : [1 - end, 1 - start]
      printDots(marks, dots, left, top, columnAt(first * way), columnAt(last * way))
    }
  }
}

/** Puts the dots of some columns on the bed; `left` and `top` are those of the stripe. */
function printDots(marks: Marks, dots: DotFile, left: number, top: number, first: number, end: number) {
  const { rows, columns, pitchX, pitchY, bits } = dots
  if (first >= end || !rows) return
  const length = inkRowLength(columns)
  const across = new Spread(left + dots.left * 1000, pitchX * 1000, DOT.width, first, end)
  const down = new Spread(top + dots.top * 1000, pitchY * 1000, DOT.height, 0, rows)
  const box = { left: across.first, right: across.end, top: down.first, bottom: down.end }
  const width = box.right - box.left
  const line = new Float32Array(width)
  INKS.forEach((ink, plane) => {
    const shades = new Float32Array(width * (box.bottom - box.top))
    for (let row = 0; row < rows; row++) {
      const start = (row * INKS.length + plane) * length
      line.fill(0)
      for (let column = first; column < end; column++) {
        const byte = bits[start + (column >> 3)]
        if (!byte) column |= 7
        else if (byte & (0x80 >> (column & 7))) across.add(line, column - first, FULL_DOT)
      }
      for (let i = 0; i < width; i++) if (line[i]) down.add(shades, row, line[i], width, i)
    }
    marks.of(MEDIA[ink]).add(box, shades)
  })
}

/** Which cells the dots of a row or column reach into: a dot is smaller than a cell, so it reaches into two at most. */
class Spread {
  readonly first: number
  readonly end: number
  private readonly cells: Int32Array
  /** Share of each dot that the first of its two cells gets. */
  private readonly shares: Float32Array

  constructor(start: number, pitch: number, size: number, from: number, to: number) {
    this.cells = new Int32Array(to - from)
    this.shares = new Float32Array(to - from)
    this.first = Math.floor((start + from * pitch - size / 2) / CELL_MICROMETRES)
    for (let i = 0; i < to - from; i++) {
      const edge = (start + (from + i) * pitch - size / 2) / CELL_MICROMETRES
      const cell = Math.floor(edge)
      this.cells[i] = cell - this.first
      this.shares[i] = Math.min(1, ((cell + 1 - edge) * CELL_MICROMETRES) / size)
    }
    this.end = this.first + this.cells[to - from - 1] + 2
  }

  add(shades: Float32Array, dot: number, amount: number, step = 1, offset = 0) {
    const at = this.cells[dot] * step + offset
    const share = amount * this.shares[dot]
    shades[at] += share
    shades[at + step] += amount - share
  }
}
