import { closeSync, openSync, readSync } from 'node:fs'

/** Listener to a program's lines. Positions as the machine counts them (mm), powers as written. */
export interface ProgramListener {
  move(rapid: boolean, x: number, y: number, power: number, feed: number): void
  comment(text: string): void
  /** Seconds in which the head stays in its place: a pause, or another axis on its way. */
  wait?(duration: number): void
}

const CHUNK = 4 << 20
const FIRST_AXIS = 0x55

/** Reads straight moves from a program in pieces; a photo's holds millions of lines. */
export function readProgram(path: string, listener: ProgramListener): void {
  const parser = new ProgramParser(listener)
  const file = openSync(path, 'r')
  try {
    const buffer = Buffer.allocUnsafe(CHUNK)
    let kept = 0
    for (;;) {
      const read = readSync(file, buffer, kept, CHUNK - kept, null)
      const length = kept + read
      const end = read ? buffer.lastIndexOf(0x0a, length - 1) + 1 : length
      if (end) parser.parse(buffer, end)
      else if (length === CHUNK) throw new Error('a line of the program is too long')
      if (!read) return
      buffer.copyWithin(0, end, length)
      kept = length - end
    }
  } finally {
    closeSync(file)
  }
}

class ProgramParser {
  private x = 0
  private y = 0
  private power = 0
  private feed = 1000
  private rapidFeed = 3000
  private rapid = true
  private relative = false
  private keys = [0x58, 0x59]
  /** Axes U to Z by their letters. Those of the design are kept in x and y. */
  private readonly further = new Float64Array(6)
  private readonly places = new Float64Array(6).fill(NaN)

  constructor(private readonly listener: ProgramListener) {}

  parse(bytes: Buffer, end: number): void {
    let at = 0
    while (at < end) {
      const first = bytes[at]
      if (first === 0x23) {
        const stop = bytes.indexOf(0x0a, at)
        const lineEnd = stop < 0 || stop > end ? end : stop
        this.readComment(bytes.toString('utf8', at, lineEnd))
        at = lineEnd + 1
      } else at = this.readLine(bytes, at, end)
    }
  }

  private readLine(bytes: Buffer, at: number, end: number): number {
    const [keyX, keyY] = this.keys
    let { x, y, power } = this
    let moves = false
    let isMove = true
    let isPause = false
    let turns = false
    let pause = -1
    let feed = -1
    for (;;) {
      const letter = at < end ? bytes[at++] : 0x0a
      if (letter === 0x0a) break
      if (letter < 0x41 || letter > 0x5a) continue
      let value = 0
      let scale = 0
      let negative = false
      for (; at < end; at++) {
        const code = bytes[at]
        if (code >= 0x30 && code <= 0x39) {
          value = value * 10 + code - 0x30
          scale *= 10
        } else if (code === 0x2e) scale = 1
        else if (code === 0x2d) negative = true
        else if (code !== 0x2b) break
      }
      if (scale) value /= scale
      if (negative) value = -value
      if (letter === keyX) {
        x = this.relative ? x + value : value
        moves = true
      } else if (letter === keyY) {
        y = this.relative ? y + value : value
        moves = true
      } else if (letter === 0x53) power = value
      else if (letter === 0x46) feed = value
      else if (letter === 0x50) pause = value
      else if (letter === 0x4d) isMove = false
      else if (letter === 0x47) {
        if (value === 0 || value === 1) this.rapid = value === 0
        else if (value === 90) this.relative = false
        else if (value === 91) this.relative = true
        else {
          isMove = false
          isPause = value === 4
        }
      } else if (letter >= FIRST_AXIS) {
        this.places[letter - FIRST_AXIS] = value
        turns = true
      }
    }
    if (!isMove) {
      if (turns) this.places.fill(NaN)
      if (isPause && pause > 0) this.listener.wait?.(pause)
      return at
    }
    this.power = power
    if (feed > 0) {
      if (this.rapid) this.rapidFeed = feed
      else this.feed = feed
    }
    if (turns) {
      const way = this.turn()
      // They go along with the head, or take their own time while it stands.
      if (way && x === this.x && y === this.y)
        this.listener.wait?.((way / (this.rapid ? this.rapidFeed : this.feed)) * 60)
    }
    if (moves) {
      this.x = x
      this.y = y
      this.listener.move(this.rapid, x, y, this.rapid ? 0 : this.power, this.rapid ? this.rapidFeed : this.feed)
    }
    return at
  }

  /** Takes the further axes to their new places; answers the longest way. */
  private turn(): number {
    const { places, further } = this
    let way = 0
    places.forEach((value, axis) => {
      if (Number.isNaN(value)) return
      const place = this.relative ? further[axis] + value : value
      way = Math.max(way, Math.abs(place - further[axis]))
      further[axis] = place
    })
    places.fill(NaN)
    return way
  }

  private readComment(text: string): void {
    const keys =
      /^# gc=.*"keys":\["(\w)","(\w)"\]/.exec(text) ??
      /^# transform=.*"targetKey":"(\w)".*"targetKey":"(\w)"/.exec(text)
    if (keys) this.keys = [keys[1], keys[2]].map((key) => key.toUpperCase().charCodeAt(0))
    this.listener.comment(text)
  }
}

/** The record behind a comment's "=", or nothing when the line is of another kind. */
export function commentRecord<T>(text: string, name: string): T | undefined {
  const start = `# ${name}=`
  if (!text.startsWith(start)) return undefined
  try {
    return JSON.parse(text.slice(start.length)) as T
  } catch {
    return undefined
  }
}

/** Settings in an element's head for the block that follows. */
export interface BlockConfig {
  powerFactor?: number
  power?: [number, number]
  /** Dots of a picture for each millimetre. */
  density?: number
  isVector?: boolean
}

/** A block without a word about it holds lines, unless it names the picture's mode. */
export const isVectorBlock = (block: BlockConfig & { bitmapMode?: string }): boolean =>
  block.isVector ?? block.bitmapMode === undefined
