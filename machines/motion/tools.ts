import type { Marking, Tool } from './tool'

/** Blades, pens and presses as they behave on a bed: what a program asks of them wrongly shows in their marks. */

interface ToolOptions {
  /** The name under which its marks are kept. */
  medium: string
  /** The axis that lowers it; its places grow into the material, which is reached at `contact` millimetres. */
  depth: 'V' | 'Z'
  contact: number
  /** Depth below the first contact at which its marks are strongest (mm); without it they always are. */
  full?: number
  /** Way from the axes to the tool (mm). */
  beside?: { x: number; y: number }
}

type Place = [x: number, y: number]

/** Pieces in which a way is followed, in micrometres, and turns, in thousandths of a degree. */
const STEP = 50
const TURN = 1000
const FULL = 1000

/** Marks right under its axis. */
export const pen = (options: ToolOptions): Tool => marking(options, (x, y) => [[x, y]])

/** A blade without a motor: `trail` millimetres behind the axis, its point is pulled along. */
export function dragKnife(options: ToolOptions & { trail: number }): Tool {
  const trail = options.trail * 1000
  let heading = 0
  let point: Place | undefined
  return marking(options, (x, y, _turn, depth) => {
    if (depth < 0) {
      point = undefined
      return []
    }
    if (point) heading = Math.atan2(y - point[1], x - point[0])
    point = [x - trail * Math.cos(heading), y - trail * Math.sin(heading)]
    return [point]
  })
}

/** A blade that the W axis turns; at 0 it looks along X. */
export function turnedKnife(options: ToolOptions & { trail: number }): Tool {
  const trail = options.trail * 1000
  return marking(options, (x, y, turn) => [[x - trail * Math.cos(turn), y - trail * Math.sin(turn)]])
}

/** A wheel that the W axis turns: it cuts before and behind its axis at once, as far as its depth lets it (mm). */
export function disc(options: ToolOptions & { reachAt(depth: number): number }): Tool {
  return marking(options, (x, y, turn, depth) => {
    const reach = options.reachAt(depth) * 1000
    const dx = reach * Math.cos(turn)
    const dy = reach * Math.sin(turn)
    return [
      [x - dx, y - dy],
      [x + dx, y + dy],
    ]
  })
}

/**
 * Follows each move in small steps; `edgeAt` tells where the tool then touches: a point, or the ends of a line. Its
 * depth is in millimetres, and below zero while it is lifted.
 */
function marking(
  { medium, depth, contact, full = 0, beside = { x: 0, y: 0 } }: ToolOptions,
  edgeAt: (x: number, y: number, turn: number, depth: number) => Place[],
): Tool {
  const depthAt = (place: number) => place / 1000 - contact
  const powerAt = (place: number) => FULL * (full ? Math.min(1, depthAt(place) / full) : 1)
  return {
    move(from, to): Marking | undefined {
      const way = Math.hypot(to.X - from.X, to.Y - from.Y)
      const steps = Math.max(1, Math.ceil(way / STEP), Math.ceil(Math.abs(to.W - from.W) / TURN))
      const edges: Place[][] = []
      for (let step = 0; step <= steps; step++) {
        const places = { ...to }
        for (const axis of ['X', 'Y', 'W', depth] as const)
          places[axis] = from[axis] + ((to[axis] - from[axis]) * step) / steps
        const turn = (places.W / 1000 / 180) * Math.PI
        const deep = depthAt(places[depth])
        const edge = edgeAt(places.X + beside.x * 1000, places.Y + beside.y * 1000, turn, deep)
        edges.push(deep < 0 ? [] : edge)
      }
      if (!edges.some((edge) => edge.length)) return undefined
      return (marks, start, end) => {
        const picture = marks.of(medium)
        for (let i = Math.floor(start * steps); i < Math.ceil(end * steps); i++) {
          const a = edges[i]
          const b = edges[i + 1]
          const power = powerAt(from[depth] + ((to[depth] - from[depth]) * (i + 1)) / steps)
          const line = ([x, y]: Place, [toX, toY]: Place) => picture.burnLine(x, y, toX, toY, power)
          if (b.length > 1) line(b[0], b[1])
          if (b.length) line(a.length ? a[0] : b[0], b[0])
        }
      }
    },
  }
}
