import type { Axes } from '../axes'
import type { Contour } from '../contours'
import type { GcodeWriter } from '../gcode-writer'
import type { ToolElement } from '../manifest'
import { lengthOf } from '../vector-motion'
import { cleanLine, partOf, shorterTurn, strokesOf, turnsOf } from './strokes'

/** Largest deviation of the tool's axis from the arc on which it swings round a corner (µm). */
const ARC_ERROR = 20
const DEGREE = Math.PI / 180

/** Tools whose holder turns them. The others look where they were last dragged. */
const TURNED = [1, 5]
const isTurned = (toolType: number): boolean => TURNED.includes(toolType)

/** Leads a tool's axis so that its point, which trails behind, follows the lines. Lengths are micrometres. */
export class ToolMotion {
  /** Direction in which the tool looks, from +X towards +Y (rad). Whole turns add up: no cable is wound back. */
  private heading = 0
  private readonly isTurned: boolean
  private element!: ToolElement
  /** The axis stands this far ahead of the point, and to the right of it. */
  private ahead = 0
  private beside = 0

  constructor(
    private readonly writer: GcodeWriter,
    private readonly axes: Axes,
    private readonly depthAxis: 'V' | 'Z',
    toolType: number,
    /** The head itself carries the tool down. */
    private readonly sinksOverWork = false,
  ) {
    this.isTurned = isTurned(toolType)
  }

  /** Finishes one line before the next: what is cut free must not be touched again. */
  draw(element: ToolElement, contours: readonly Contour[]): void {
    const { angleThreshold, repeat, cut_times, cutPressure, pressure_step } = element
    const trail = (element.angleOffset ?? 0) * 1000
    this.element = element
    this.ahead = Math.max(trail, 0)
    this.beside = (element.pathOffset ?? 0) * 1000
    // Only a turned tool gains from being lifted: a dragged one comes down as it was.
    const sharp = this.isTurned ? (angleThreshold ?? 360) * DEGREE : Infinity
    // A disc cuts as far before its axis as behind it.
    const short = Math.max(-trail, 0)
    const rounds = Math.max(1, Math.round(repeat ?? 1))
    const cuts = Math.max(1, Math.round(cut_times ?? 1))
    for (const { points, closed } of contours) {
      const line = cleanLine(points.map((value, i) => (i % 2 ? this.axes.exactY(value) : this.axes.exactX(value))))
      const strokes = strokesOf(line, closed, sharp, (element.closeOffset ?? 0) * 1000).map((stroke) =>
        short ? partOf(stroke, short, lengthOf(stroke) - short) : stroke,
      )
      for (let round = 0; round < rounds; round++)
        for (let cut = 1; cut <= cuts; cut++)
          for (const stroke of strokes) this.cut(stroke, cutPressure - (cuts - cut) * (pressure_step ?? 0))
    }
  }

  /** Cuts along the points, from lowering the tool to lifting it. */
  private cut(points: readonly number[], depth: number): void {
    const { writer } = this
    const turns = turnsOf(points)
    const [first] = turns
    if (this.isTurned) this.turnTo(first.after)
    if (this.sinksOverWork) writer.approach(Math.round(this.element.empty_Z * 1000))
    else this.lower(this.element.empty_Z)
    writer.travel(...this.axisAt(points[0], points[1]), this.turn())
    this.lower(depth)
    this.swing(points[0], points[1], first.after)
    for (let i = 1; i < turns.length; i++) {
      const x = points[2 * i]
      const y = points[2 * i + 1]
      this.turnTo(turns[i].before)
      this.moveTo(x, y)
      this.swing(x, y, turns[i].after)
    }
    this.lower(this.element.empty_Z)
  }

  /** Turns the tool about its point, which stays where it is. */
  private swing(x: number, y: number, heading: number): void {
    const turn = shorterTurn(this.heading, heading)
    if (!turn) return
    const radius = Math.hypot(this.ahead, this.beside)
    const step = radius > ARC_ERROR ? 2 * Math.acos(1 - ARC_ERROR / radius) : Math.PI
    const from = this.heading
    const steps = Math.ceil(Math.abs(turn) / step)
    for (let i = 1; i <= steps; i++) {
      this.heading = from + (turn * i) / steps
      this.moveTo(x, y)
    }
  }

  private turnTo(heading: number): void {
    this.heading += shorterTurn(this.heading, heading)
  }

  private moveTo(x: number, y: number): void {
    this.writer.cut(...this.axisAt(x, y), this.element.speed, this.turn())
  }

  private lower(depth: number): void {
    this.writer.set({ [this.depthAxis]: Math.round(depth * 1000) })
  }

  /** Position of the axis for a place of the point. */
  private axisAt(x: number, y: number): [x: number, y: number] {
    const { angleOffsetx, angleOffsety } = this.element
    const cos = Math.cos(this.heading)
    const sin = Math.sin(this.heading)
    return [
      Math.round(x + this.ahead * cos - this.beside * sin + (angleOffsetx ?? 0) * 1000) || 0,
      Math.round(y + this.ahead * sin + this.beside * cos + (angleOffsety ?? 0) * 1000) || 0,
    ]
  }

  private turn(): { W: number } | undefined {
    if (!this.isTurned) return undefined
    const { wStart, wFactor, wOffset } = this.element
    return { W: Math.round(((wStart ?? 0) + (wFactor ?? 1) * (this.heading / DEGREE + (wOffset ?? 0))) * 1000) || 0 }
  }
}
