import svgpath from 'svgpath'
import { mapPoint, type Matrix2D } from '@/geometry/matrix'
import type { PathCommand } from '@/geometry/path/commands'
import { PathData } from '@/geometry/path/path-data'
import { meetingPoints } from './meeting-points'

const TAG = /<!--[\s\S]*?-->|<(\/?)([\w:-]+)((?:"[^"]*"|'[^']*'|[^>"'])*)>/g
const D = /(\sd=)(?:"([^"]*)"|'([^']*)')/
const TRANSFORM = /\stransform=(?:"([^"]*)"|'([^']*)')/

/** An open line that is a path element of its own. */
interface OpenLine {
  /** Number of the document's piece that holds it. */
  piece: number
  commands: PathCommand[]
  start: readonly number[]
  end: readonly number[]
}

/**
 * Closes the contours of a drawing whose ends lie within `tolerance` of each other. Separate lines that run round a
 * contour together, as drawings often have them, become one closed path.
 */
export function closePaths(svg: string, tolerance = 0): string {
  const pieces: string[] = []
  // Lines of one look and one coordinate system, by the text of the groups around them.
  const families = new Map<string, OpenLine[]>()
  const groups: string[] = []
  let last = 0
  for (const match of svg.matchAll(TAG)) {
    const [tag, isEnd, name, attributes] = match
    if (name === 'path') {
      const d = D.exec(tag)
      if (!d) continue
      const around = groups.join('')
      const matrix = matrixOf(around + tag)
      const contours = [...new PathData().addString(d[2] ?? d[3]).iterateContours()]
      const closed = contours.map((contour) => closeContour(contour, matrix, tolerance))
      pieces.push(svg.slice(last, match.index))
      last = match.index + tag.length
      const [only] = closed
      if (closed.length === 1 && only.at(-1)!.type !== 'Z') {
        const family = around + tag.replace(D, '')
        const line = { piece: pieces.length, commands: only, ...endsOf(only, matrix) }
        families.get(family)?.push(line) ?? families.set(family, [line])
      }
      const isChanged = closed.some((contour, i) => contour !== contours[i])
      pieces.push(isChanged ? withCommands(tag, closed.flat()) : tag)
    } else if (isEnd) groups.pop()
    else if (name && !attributes.endsWith('/')) groups.push(tag)
  }
  pieces.push(svg.slice(last))

  for (const lines of families.values())
    for (const loop of findLoops(lines, tolerance)) {
      const [first, ...others] = loop
      const commands = [first, ...others].flatMap(({ commands }, i) => (i ? commands.slice(1) : commands))
      pieces[first.piece] = withCommands(pieces[first.piece], [...commands, { type: 'Z' }])
      for (const { piece } of others) pieces[piece] = ''
    }
  return pieces.join('')
}

const withCommands = (tag: string, commands: PathCommand[]) =>
  tag.replace(D, (_, name: string) => `${name}"${PathData.fromCommands(commands)}"`)

const matrices = new Map<string, Matrix2D>()

/** Matrix of the transforms of nested elements, the outermost first. */
function matrixOf(tags: string): Matrix2D {
  const text = [...tags.matchAll(new RegExp(TRANSFORM, 'g'))].map(([, a, b]) => a ?? b).join(' ')
  let matrix = matrices.get(text)
  if (!matrix) {
    const corners: number[][] = []
    svgpath('M0 0L1 0L0 1')
      .transform(text)
      .iterate(([, x, y]: any[]) => void corners.push([x, y]))
    const [[tx, ty], [ax, ay], [cx, cy]] = corners
    matrix = { a: ax - tx, b: ay - ty, c: cx - tx, d: cy - ty, tx, ty }
    if (matrices.size > 1000) matrices.clear()
    matrices.set(text, matrix)
  }
  return matrix
}

function endsOf(contour: PathCommand[], matrix: Matrix2D) {
  const place = ({ values = [] }: PathCommand) => {
    const { x, y } = mapPoint(matrix, values[values.length - 2], values[values.length - 1])
    return [x, y]
  }
  return { start: place(contour[0]), end: place(contour[contour.length - 1]) }
}

function closeContour(contour: PathCommand[], matrix: Matrix2D, tolerance: number): PathCommand[] {
  if (contour[contour.length - 1].type === 'Z') return contour
  const { start, end } = endsOf(contour, matrix)
  const gap = Math.hypot(start[0] - end[0], start[1] - end[1])
  if (gap > tolerance) return contour
  // A speck whose ends are as near as everything else in it encloses nothing.
  const [points = []] = PathData.fromCommands(contour).getContours()
  const reach = Math.max(0, ...points.map((value, i) => Math.abs(value - points[i % 2])))
  const scale = Math.hypot(matrix.a, matrix.b) || 1
  return reach * scale > 2 * tolerance ? [...contour, { type: 'Z' }] : contour
}

/** Lines that meet in pairs all the way round, in their order and turned to one direction. */
function findLoops(lines: OpenLine[], tolerance: number): OpenLine[][] {
  const places = meetingPoints(
    lines.flatMap(({ start, end }) => [...start, ...end]),
    tolerance,
  )
  const linesAt = new Map<number, Set<number>>()
  lines.forEach((_, i) => {
    // A line shorter than the tolerance would meet itself.
    if (places[2 * i] === places[2 * i + 1]) return
    for (const place of [places[2 * i], places[2 * i + 1]])
      linesAt.get(place)?.add(i) ?? linesAt.set(place, new Set([i]))
  })
  dropLooseLines(linesAt, places)

  const loops: OpenLine[][] = []
  const seen = new Set<number>()
  for (let first = 0; first < lines.length; first++) {
    const from = places[2 * first]
    if (seen.has(first) || !linesAt.get(from)?.has(first)) continue
    const loop: OpenLine[] = []
    let place = from
    for (let i: number | undefined = first; i !== undefined && !seen.has(i);) {
      // Where more than two lines meet nobody can tell which of them belong together.
      if (linesAt.get(place)?.size !== 2) break
      seen.add(i)
      const isTurned: boolean = places[2 * i] !== place
      loop.push(isTurned ? { ...lines[i], commands: turnCommands(lines[i].commands) } : lines[i])
      place = places[2 * i + (isTurned ? 0 : 1)]
      const here: number = i
      i = [...(linesAt.get(place) ?? [])].find((other) => other !== here)
    }
    if (loop.length > 1 && place === from) loops.push(loop)
  }
  return loops
}

/** Takes away lines with a free end, and then those whose end has become free. */
function dropLooseLines(linesAt: Map<number, Set<number>>, places: Int32Array): void {
  const free = [...linesAt.keys()].filter((place) => linesAt.get(place)!.size === 1)
  for (let place = free.pop(); place !== undefined; place = free.pop()) {
    const [line] = linesAt.get(place)!
    if (line === undefined) continue
    for (const end of [places[2 * line], places[2 * line + 1]]) {
      linesAt.get(end)!.delete(line)
      if (linesAt.get(end)!.size === 1) free.push(end)
    }
  }
}

/** Turns a line round, so that it goes from its end to its start. */
function turnCommands(commands: PathCommand[]): PathCommand[] {
  const endOf = ({ values = [] }: PathCommand) => values.slice(-2)
  const result: PathCommand[] = [{ type: 'M', values: endOf(commands[commands.length - 1]) }]
  for (let i = commands.length - 1; i > 0; i--) {
    const { type, values = [] } = commands[i]
    const to = endOf(commands[i - 1])
    if (type === 'A') result.push({ type, values: [...values.slice(0, 4), 1 - values[4], ...to] })
    else {
      const controls = values.slice(0, -2)
      const back = controls.length === 4 ? [...controls.slice(2), ...controls.slice(0, 2)] : controls
      result.push({ type, values: [...back, ...to] })
    }
  }
  return result
}
