/*
 * Turns path commands and point lists into SVG path text. The builder gathers text over several
 * calls, with separators chosen once in its constructor; the two functions after it make their
 * text in a single call and keep nothing. A command whose type isn't accepted is reported and
 * gives no text of its own, so the commands after it are still written.
 */
import { reportFault } from '@/common/faults'
import type { Point } from '../points'
import type { PathCommand } from './commands'

export interface PathStringOptions {
  cmdSeparator?: string
  ptSeparator?: string
}

/** Writes commands as SVG path text. */
export class PathStringBuilder {
  private readonly cmdSeparator: string
  private readonly ptSeparator: string
  private text = ''

  constructor({ cmdSeparator = '', ptSeparator = ',' }: PathStringOptions = {}) {
    this.cmdSeparator = cmdSeparator
    this.ptSeparator = ptSeparator
  }

  append(command: PathCommand): this {
    const text = this.stringifyCommand(command)
    // The separator stands between commands, so the first one goes in without it.
    this.text += this.text === '' ? text : this.cmdSeparator + text
    return this
  }

  appendBatch(commands: Iterable<PathCommand>): this {
    for (const command of commands) this.append(command)
    return this
  }

  stringifyCommand({ type, values = [] }: PathCommand): string {
    const sep = this.ptSeparator
    switch (type) {
      case 'M':
      case 'L':
      case 'Q':
      case 'C':
      case 'Z': {
        let text = type
        // An even index begins a new point: with the default separator 0, 5, 10, 5 become "0,5
        // 10,5".
        for (let i = 0; i < values.length; i++) text += (i === 0 ? '' : i % 2 === 0 ? ' ' : sep) + values[i]
        return text
      }
      case 'A': {
        // Radii, then rotation with the two flags, then the end point: 5, 5, 0, 0, 1, 10, 0 become
        // "5,5 0,0,1 10,0".
        const groups = [values.slice(0, 2), values.slice(2, 5), values.slice(5)]
        return type + groups.map((group) => group.join(sep)).join(' ')
      }
      default:
        reportFault('Invalid Command', type, values)
        return ''
    }
  }

  toString(): string {
    return this.text
  }
}

/** The looser text form of exported SVG attributes: "M0 0 L1 2 ". */
export function commandsToPathString(commands: Iterable<PathCommand>): string {
  let text = ''
  for (const { type, values = [] } of commands) {
    // H, V, S and T pass here, though the builder reports them; lower-case letters are reported by
    // both.
    if (/^[MLHVQCSTAZ]$/.test(type)) text += `${type}${values.join(' ')} `
    else reportFault('Invalid command type', type)
  }
  return text
}

interface PointsToPathOptions {
  /** Divisor of the coordinates. */
  scale?: number | Point
  /** Rounds off the inner points. */
  smooth?: boolean
  close?: boolean
  /**
   * Added after the division, so offsets count in the divided units.
   */
  offsetX?: number
  offsetY?: number
  /** Decimals of the written numbers; Infinity leaves them as they are. */
  digits?: number
}

/** Path text of point lists; never empty. */
export function pointsToPathString(
  contours: Iterable<readonly Point[]>,
  { scale = 1, smooth = false, close = true, offsetX = 0, offsetY = 0, digits = 3 }: PointsToPathOptions = {},
): string {
  const { x: scaleX, y: scaleY } = typeof scale === 'number' ? { x: scale, y: scale } : scale
  // Number() drops the zeros that toFixed pads with: 5 is written as "5", not "5.000".
  const round = (value: number) => (Number.isFinite(digits) ? Number(value.toFixed(digits)) : value)
  const middle = (p: Point, q: Point) => `${offsetX + (p.x + q.x) / 2 / scaleX} ${offsetY + (p.y + q.y) / 2 / scaleY}`
  let text = ''
  for (const points of contours) {
    points.forEach((p, i) => {
      if (smooth && i > 0 && i < points.length - 1) text += `Q${middle(points[i - 1], p)} ${middle(p, points[i + 1])}`
      else text += `${i === 0 ? 'M' : 'L'}${offsetX + round(p.x / scaleX)}, ${offsetY + round(p.y / scaleY)}`
    })
    if (close && points.length > 0) text += 'Z'
  }
  return text || 'M0,0'
}
