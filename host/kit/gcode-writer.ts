import { closeSync, openSync, writeSync } from 'node:fs'
import type { FurtherAxes, MotionSink } from './motion-sink'

const SIZE = 4 << 20
/** No line or number comes near this; the buffer is emptied when less is left. */
const MARGIN = 4096
const POWER_UNKNOWN = -1

/**
 * Writes a program straight into bytes: a photo has millions of lines, and text templates cost fifteen times as much.
 * Coordinates are whole micrometres.
 */
export class GcodeWriter implements MotionSink {
  private readonly file: number
  private readonly buffer = Buffer.allocUnsafe(SIZE)
  private length = 0
  private lastByte = 0x0a
  private x = 0
  private y = 0
  private power = POWER_UNKNOWN
  private feed = -1
  /** Positions of the further axes, as far as they are known. */
  private further: FurtherAxes = {}
  /** The last height that was set, and one that waits for the end of the next way. */
  private height = 0
  private lower?: number

  constructor(
    path: string,
    /** Letters of the two axes. */
    private readonly axes: [string, string] = ['X', 'Y'],
    /** Writes each coordinate as the way from the last one. */
    private readonly relative = false,
    /** Text that comes once, between the first way and the first line. */
    private opening = '',
  ) {
    this.file = openSync(path, 'w')
  }

  get position(): [number, number] {
    return [this.x, this.y]
  }

  /** Copies text unchanged; only a missing line feed before it is added. */
  text(text: string): void {
    if (!text) return
    this.endText()
    if (text.length * 3 > SIZE - this.length) this.flush()
    if (text.length * 3 > SIZE) {
      const bytes = Buffer.from(text)
      writeAll(this.file, bytes, bytes.length)
      this.lastByte = bytes[bytes.length - 1]
      return
    }
    this.length += this.buffer.write(text, this.length)
    this.lastByte = this.buffer[this.length - 1]
  }

  /** A block begins: what the head texts have set is not known. */
  beginBlock(): void {
    this.endText()
    this.power = POWER_UNKNOWN
    this.feed = -1
    this.further = {}
  }

  /** Switches the beam off where it may be on. */
  laserOff(): void {
    if (this.power === 0 || this.power === POWER_UNKNOWN) return
    this.command(0x31)
    this.letter(0x53, 0)
    this.endLine()
    this.power = 0
  }

  travel(x: number, y: number, further?: FurtherAxes, feed?: number): void {
    this.laserOff()
    this.command(0x30)
    this.axis(0, x, this.x)
    this.axis(1, y, this.y)
    if (further) this.furtherAxes(further)
    if (feed !== undefined) this.letter(0x46, Math.round(feed * 1000))
    this.endLine()
    this.x = x
    this.y = y
    if (this.lower === undefined) return
    this.set({ Z: this.lower })
    this.lower = undefined
  }

  /**
   * The height for the next element, on a machine whose head is up at Z0: it rises at once, and sinks over its place.
   */
  approach(height: number): void {
    const rises = height < this.height
    if (rises) this.set({ Z: height })
    // Nothing of an element before may wait: a white picture has no way at whose end the head would have sunk.
    this.lower = rises ? undefined : height
  }

  /** A straight move at working speed. What has not changed is left out. */
  burn(x: number, y: number, power: number, feed: number, further?: FurtherAxes): void {
    if (x === this.x && y === this.y && !(further && this.isMoved(further))) return
    if (this.opening) {
      this.text(this.opening)
      this.endText()
      this.opening = ''
    }
    this.command(0x31)
    if (x !== this.x) this.axis(0, x, this.x)
    if (y !== this.y) this.axis(1, y, this.y)
    if (further) this.furtherAxes(further)
    if (power !== this.power) {
      this.letter(0x53, power * 1000)
      this.power = power
    }
    if (feed !== this.feed) {
      this.letter(0x46, Math.round(feed * 1000))
      this.feed = feed
    }
    this.endLine()
    this.x = x
    this.y = y
  }

  /** A straight move of a tool that knows no power. */
  cut(x: number, y: number, feed: number, further?: FurtherAxes): void {
    this.burn(x, y, this.power, feed, further)
  }

  /** Moves further axes alone, at travelling speed or the one given. */
  set(further: FurtherAxes, feed?: number): void {
    if (!this.isMoved(further)) return
    this.command(0x30)
    this.furtherAxes(further)
    if (feed !== undefined) this.letter(0x46, Math.round(feed * 1000))
    this.endLine()
  }

  close(): void {
    try {
      this.flush()
    } finally {
      closeSync(this.file)
    }
  }

  private axis(index: 0 | 1, value: number, from: number): void {
    this.letter(this.axes[index].charCodeAt(0), this.relative ? value - from : value)
  }

  private isMoved(further: FurtherAxes): boolean {
    for (const axis in further)
      if (further[axis as keyof FurtherAxes] !== this.further[axis as keyof FurtherAxes]) return true
    return false
  }

  private furtherAxes(further: FurtherAxes): void {
    for (const name in further) {
      const axis = name as keyof FurtherAxes
      const value = further[axis]!
      const from = this.further[axis]
      if (value === from) continue
      this.letter(axis.charCodeAt(0), this.relative ? value - (from ?? 0) : value)
      this.further[axis] = value
      if (axis === 'Z') this.height = value
    }
  }

  private command(digit: number): void {
    if (this.length > SIZE - MARGIN) this.flush()
    this.buffer[this.length++] = 0x47
    this.buffer[this.length++] = digit
  }

  /** Blank, letter and a number of thousandths in its shortest form. */
  private letter(code: number, thousandths: number): void {
    const { buffer } = this
    let at = this.length
    buffer[at++] = 0x20
    buffer[at++] = code
    if (thousandths < 0) {
      buffer[at++] = 0x2d
      thousandths = -thousandths
    }
    const whole = Math.floor(thousandths / 1000)
    let digits = 1
    for (let limit = 10; whole >= limit; limit *= 10) digits++
    for (let i = digits - 1, rest = whole; i >= 0; i--) {
      const next = Math.floor(rest / 10)
      buffer[at + i] = 0x30 + rest - next * 10
      rest = next
    }
    at += digits
    const part = thousandths - whole * 1000
    if (part) {
      buffer[at++] = 0x2e
      const tenth = (part / 100) | 0
      const hundredth = ((part / 10) | 0) % 10
      const last = part % 10
      buffer[at++] = 0x30 + tenth
      if (hundredth || last) buffer[at++] = 0x30 + hundredth
      if (last) buffer[at++] = 0x30 + last
    }
    this.length = at
  }

  private endLine(): void {
    this.buffer[this.length++] = 0x0a
    this.lastByte = 0x0a
  }

  /** Texts may lack their last line feed. */
  private endText(): void {
    if (this.lastByte !== 0x0a) this.endLine()
  }

  private flush(): void {
    writeAll(this.file, this.buffer, this.length)
    this.length = 0
  }
}

function writeAll(file: number, bytes: Buffer, length: number): void {
  for (let done = 0; done < length;) done += writeSync(file, bytes, done, length - done)
}
