import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { flattenPathString } from '@/geometry/path/contours'
import { meetingPoints } from '@/workers/algorithms/meeting-points'
import { JobError, type JobElement } from './manifest'

/** One line of the design, flat [x0, y0, x1, y1, ...]; a closed one ends at its start. */
export interface Contour {
  points: number[]
  closed: boolean
}

const CHORD_ERROR = 0.02
/** Ends closer than this belong together. */
const JOIN_DISTANCE = 0.01

/** All lines of an element; one without any is a fault of the job. */
export function readLines({ id, filename }: JobElement, folder: string, chordError?: number): Contour[] {
  const contours = readContours(readFileSync(join(folder, filename), 'utf8'), chordError)
  if (!contours.length) throw new JobError(`element ${id} has no line to burn`)
  return contours
}

/** The lines of an element file: the `d` texts of its paths, already in canvas millimetres. */
export function readContours(svg: string, tolerance = CHORD_ERROR): Contour[] {
  const contours: Contour[] = []
  for (const { d } of pathsOf(svg))
    for (const points of flattenPathString(d, { tolerance })) contours.push({ points, closed: false })
  return joinContours(contours)
}

export function* pathsOf(svg: string): Generator<{ d: string; isEvenOdd: boolean }> {
  for (const [, before, d, after] of svg.matchAll(/<path\b([^>]*?)\sd="([^"]*)"([^>]*)/g))
    yield { d, isEvenOdd: /fill-rule="evenodd"/.test(before + after) }
}

/** Lines whose ends meet become one, so that the beam stays on and a drawn outline counts as closed. */
function joinContours(contours: Contour[]): Contour[] {
  const result = contours.filter(markClosed)
  const open = contours.filter(({ closed }) => !closed)
  const places = meetingPoints(
    open.flatMap(({ points }) => [points[0], points[1], points[points.length - 2], points[points.length - 1]]),
    JOIN_DISTANCE,
  )
  const linesAt = new Map<number, number[]>()
  places.forEach((place, end) => {
    const lines = linesAt.get(place) ?? []
    lines.push(end >> 1)
    linesAt.set(place, lines)
  })
  const used = new Uint8Array(open.length)
  open.forEach((first, i) => {
    if (used[i]) return
    used[i] = 1
    const { points } = first
    let from = places[2 * i]
    let to = places[2 * i + 1]
    for (let turned = 0; turned < 2 && from !== to;) {
      const next = linesAt.get(to)!.find((line) => !used[line])
      if (next === undefined) {
        reversePoints(points)
        ;[from, to] = [to, from]
        turned++
        continue
      }
      used[next] = 1
      const added = open[next].points
      const isTurned = places[2 * next] !== to
      if (isTurned) reversePoints(added)
      to = places[2 * next + (isTurned ? 0 : 1)]
      for (let k = 2; k < added.length; k++) points.push(added[k])
    }
    markClosed(first)
    result.push(first)
  })
  return result
}

function markClosed(contour: Contour): boolean {
  const { points } = contour
  const end = points.length - 2
  contour.closed = end > 2 && Math.hypot(points[0] - points[end], points[1] - points[end + 1]) < JOIN_DISTANCE
  if (contour.closed) {
    points[end] = points[0]
    points[end + 1] = points[1]
  }
  return contour.closed
}

/** Reverses a flat point list in place. */
export function reversePoints(points: number[]): void {
  for (let i = 0, j = points.length - 2; i < j; i += 2, j -= 2) {
    const x = points[i]
    const y = points[i + 1]
    points[i] = points[j]
    points[i + 1] = points[j + 1]
    points[j] = x
    points[j + 1] = y
  }
}
