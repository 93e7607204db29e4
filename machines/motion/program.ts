import { closeSync, openSync, readSync, statSync } from 'node:fs'

/** Source from which the runner takes its program, piece by piece. */
export interface Program {
  /** The next piece, the empty text when nothing has arrived yet, null at the end. */
  read(ended: boolean): string | null
  /** Share of the program that was read, 0 to 1; unknown while it is still arriving. */
  progress?(): number
  close?(): void
}

export class TextProgram implements Program {
  private done = false

  constructor(private readonly text: string) {}

  read() {
    if (this.done) return null
    this.done = true
    return this.text
  }
}

/** A program that begins again at its end. */
export class EndlessProgram implements Program {
  private isRoundOver = false

  constructor(private readonly text: string) {}

  read() {
    this.isRoundOver = !this.isRoundOver
    return this.isRoundOver ? this.text : ''
  }
}

/** Reads a stored job in small pieces: it may hold tens of megabytes. */
export class FileProgram implements Program {
  private readonly file: number
  private readonly size: number
  private readonly buffer = Buffer.alloc(16 * 1024)
  private position = 0

  constructor(path: string) {
    this.size = statSync(path).size
    this.file = openSync(path, 'r')
  }

  read() {
    const count = readSync(this.file, this.buffer, 0, this.buffer.length, this.position)
    this.position += count
    return count ? this.buffer.toString('latin1', 0, count) : null
  }

  progress() {
    return this.size ? this.position / this.size : 1
  }

  close() {
    closeSync(this.file)
  }
}

/** Bytes that one acknowledgement stands for. */
export const STREAM_BLOCK = 512
/** A streamed program has no length: it is over when nothing more follows its last command for so long. */
const QUIET_END = 100

/** A program that arrives over a cable while it runs; a block is acknowledged when the machine has taken it. */
export class StreamedProgram implements Program {
  private received: string[] = []
  private unconfirmed = 0
  private lastArrival = performance.now()

  constructor(private readonly confirm: () => void) {}

  push(text: string) {
    this.received.push(text)
    this.lastArrival = performance.now()
  }

  read(ended: boolean) {
    const text = this.received.join('')
    if (!text) return ended && performance.now() - this.lastArrival > QUIET_END ? null : ''
    this.received = []
    this.unconfirmed += text.length
    for (; this.unconfirmed >= STREAM_BLOCK; this.unconfirmed -= STREAM_BLOCK) this.confirm()
    return text
  }
}
