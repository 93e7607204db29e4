import type { PathCommandType } from './commands'

/** Number of values in each stored command. */
export const VALUE_COUNT = { M: 2, L: 2, Q: 4, C: 6, A: 7, Z: 0 } as const

/** Turns every command of the SVG grammar into an absolute M, L, Q, C, A or Z; the one place that knows the rules. */
export class CommandReader {
  /** Start of the next command. */
  fromX = 0
  fromY = 0
  /** Start of the contour. */
  startX = 0
  startY = 0
  /** The absolute numbers of the command just read. */
  readonly values = [0, 0, 0, 0, 0, 0, 0]

  // The last control point, which T or S mirrors; only after a curve of the same kind.
  private controlKind: 'Q' | 'C' | '' = ''
  private controlX = 0
  private controlY = 0

  /** Reads one command; nothing for an unknown letter. The position stays until `advance`. */
  read(type: string, v: readonly number[] = []): PathCommandType | undefined {
    const isRelative = type >= 'a'
    const ox = isRelative ? this.fromX : 0
    const oy = isRelative ? this.fromY : 0
    const n = this.values
    const { controlKind } = this
    switch (type) {
      case 'M':
      case 'm':
      case 'L':
      case 'l':
        n[0] = ox + v[0]
        n[1] = oy + v[1]
        this.controlKind = ''
        return type === 'M' || type === 'm' ? 'M' : 'L'
      case 'H':
      case 'h':
        n[0] = ox + v[0]
        n[1] = this.fromY
        this.controlKind = ''
        return 'L'
      case 'V':
      case 'v':
        n[0] = this.fromX
        n[1] = oy + v[0]
        this.controlKind = ''
        return 'L'
      case 'Q':
      case 'q':
        for (let i = 0; i < 4; i += 2) {
          n[i] = ox + v[i]
          n[i + 1] = oy + v[i + 1]
        }
        return this.keepControl('Q', n[0], n[1])
      case 'T':
      case 't':
        n[0] = controlKind === 'Q' ? 2 * this.fromX - this.controlX : this.fromX
        n[1] = controlKind === 'Q' ? 2 * this.fromY - this.controlY : this.fromY
        n[2] = ox + v[0]
        n[3] = oy + v[1]
        return this.keepControl('Q', n[0], n[1])
      case 'C':
      case 'c':
        for (let i = 0; i < 6; i += 2) {
          n[i] = ox + v[i]
          n[i + 1] = oy + v[i + 1]
        }
        return this.keepControl('C', n[2], n[3])
      case 'S':
      case 's':
        n[0] = controlKind === 'C' ? 2 * this.fromX - this.controlX : this.fromX
        n[1] = controlKind === 'C' ? 2 * this.fromY - this.controlY : this.fromY
        for (let i = 0; i < 4; i += 2) {
          n[i + 2] = ox + v[i]
          n[i + 3] = oy + v[i + 1]
        }
        return this.keepControl('C', n[2], n[3])
      case 'A':
      case 'a':
        for (let i = 0; i < 5; i++) n[i] = v[i]
        n[5] = ox + v[5]
        n[6] = oy + v[6]
        this.controlKind = ''
        return 'A'
      case 'Z':
      case 'z':
        this.controlKind = ''
        return 'Z'
      default:
        return undefined
    }
  }

  /** Moves to the end of the command just read. */
  advance(type: PathCommandType): void {
    if (type === 'Z') {
      this.fromX = this.startX
      this.fromY = this.startY
      return
    }
    const count = VALUE_COUNT[type]
    this.fromX = this.values[count - 2]
    this.fromY = this.values[count - 1]
    if (type !== 'M') return
    this.startX = this.fromX
    this.startY = this.fromY
  }

  private keepControl<T extends 'Q' | 'C'>(kind: T, x: number, y: number): T {
    this.controlKind = kind
    this.controlX = x
    this.controlY = y
    return kind
  }
}
