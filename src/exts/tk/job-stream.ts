import { forgetErrand, noteErrand, type Job, type Link } from '@lathmere/framework'
import type { Tk } from './info'

/**
 * The name, in the browser's note, of a job that waits for its button. On a cable it has no program without its page;
 * over the network no other browser would know of it.
 */
export const WAITING = 'waiting'

interface StreamedProgram {
  readonly path: string
  readonly around: Job['around']
}

/** Hands a job's program over on a cable when the user has pressed the machine's button. */
export class JobStream {
  /** The program of the last job that the machine was told of; no other may follow, nor this one twice. */
  private program?: StreamedProgram
  private streaming = new AbortController()
  private transfer: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly machine: Tk,
    private readonly link: Link,
  ) {}

  /** Keeps the program until the machine asks for it. */
  prepare(program: StreamedProgram): void {
    this.program = program
    noteErrand(this.machine, WAITING)
  }

  /** Fails when the program doesn't get there, unless the job was ended or the machine is lost. */
  async begin(): Promise<void> {
    if (!this.program) return
    forgetErrand(this.machine, WAITING)
    const { path, around } = this.program
    this.program = undefined
    this.streaming = new AbortController()
    const { signal } = this.streaming
    this.transfer = this.link.upload(path, { signal, onProgress: () => undefined }, { around })
    try {
      await this.transfer
    } catch (error) {
      if (!signal.aborted && !this.link.closed.aborted) throw error
    }
  }

  async end(): Promise<void> {
    forgetErrand(this.machine, WAITING)
    this.program = undefined
    this.streaming.abort()
    await this.transfer.catch(() => undefined)
  }
}
