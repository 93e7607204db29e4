/*
 * Turns the contours of one element into travel and burn commands for a sink. Their order is
 * settled on construction, and writing follows it, working out tab gaps contour by contour.
 * Distances are measured in the contours' own coordinates; the axes convert a point only as it is
 * sent.
 */
import type { Axes } from './axes'
import type { Contour } from './contours'
import { orderAgainstSmoke, orderContours } from './contour-order'
import type { LaserElement } from './manifest'
import type { MotionSink } from './motion-sink'
import { tabGaps, type Gap } from './tabs'

/** Burns lines of one element file. */
export class VectorMotion {
  private readonly contours: Contour[]

  constructor(
    private readonly element: LaserElement,
    contours: Contour[],
    private readonly axes: Axes,
    from: [number, number],
    avoidsSmoke = false,
  ) {
    const isCut = element.planningMode === 'InsideFirst'
    // Cutting inside first outranks avoiding smoke, so such an element keeps that order even when
    // `avoidsSmoke` is set.
    this.contours = avoidsSmoke && !isCut ? orderAgainstSmoke(contours, from) : orderContours(contours, isCut, from)
  }

  write(sink: MotionSink): void {
    const { axes } = this
    const { power, speed } = this.element
    for (const contour of this.contours) {
      const { points } = contour
      sink.travel(axes.x(points[0]), axes.y(points[1]))
      const gaps = this.gapsOf(contour)
      if (gaps.length) this.writeWithGaps(sink, points, gaps)
      else for (let i = 2; i < points.length; i += 2) sink.burn(axes.x(points[i]), axes.y(points[i + 1]), power, speed)
    }
    sink.laserOff()
  }

  private gapsOf({ points }: Contour): Gap[] {
    const { tab_type } = this.element
    if (!tab_type || tab_type === 'None') return []
    // The user was told before that they don't fit, and has gone on.
    return tabGaps(lengthOf(points), this.element) ?? []
  }

  private writeWithGaps(sink: MotionSink, points: number[], gaps: Gap[]): void {
    const { axes } = this
    const { power, speed, tab_S = 0 } = this.element
    // Starts and ends of gaps alternate here, so an odd `next` means the stretch lies within a
    // gap. That holds only while the gaps are sorted and don't overlap.
    const edges = gaps.flat()
    let next = 0
    let done = 0
    for (let i = 2; i < points.length; i += 2) {
      const x = points[i - 2]
      const y = points[i - 1]
      const dx = points[i] - x
      const dy = points[i + 1] - y
      const length = Math.hypot(dx, dy)
      // Splits a segment at each edge within it: with a gap from 4 to 6, a segment of 10 burns to
      // 4 at `power`, to 6 at `tab_S` and to 10 at `power`. An edge right on the segment's end
      // waits for the next one.
      while (next < edges.length && edges[next] < done + length) {
        const t = (edges[next] - done) / length
        sink.burn(axes.x(x + dx * t), axes.y(y + dy * t), next % 2 ? tab_S : power, speed)
        next++
      }
      sink.burn(axes.x(points[i]), axes.y(points[i + 1]), next % 2 ? tab_S : power, speed)
      done += length
    }
  }
}

/**
 * Adds no closing side: a closed line must repeat its first point. Fewer than two points give 0.
 */
export function lengthOf(points: number[]): number {
  let length = 0
  for (let i = 2; i < points.length; i += 2)
    length += Math.hypot(points[i] - points[i - 2], points[i + 1] - points[i - 1])
  return length
}
