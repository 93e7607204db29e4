import { stat } from 'node:fs/promises'
import { BLOCK, jobBlocks } from './job-blocks'
import type { SerialConnection } from './transport'

/** How many bytes may be on their way before the machine has taken the first of them. */
const WINDOW = 2 * BLOCK
const PROGRESS_INTERVAL = 200

/** Words after which the machine wants no more of a program. */
const ENDING = /^(err:|ok:(ERROR|TMP_ERROR|KEY_LOCK_ERROR)|M314 N3)/

export interface Job {
  head: string
  path: string
  tail: string
}

interface Question {
  word: string
  settle(answer: string): void
}

/** Speaks with a machine line by line, and streams a job as fast as the machine takes it. */
export class LinePort {
  private received = ''
  private readonly questions = new Set<Question>()
  /** Of the job that is being sent. */
  private stream: { unconfirmed: number; stopped: boolean; wake(): void } | null = null
  /** The last block ended within a line: a command now would be swallowed by it. */
  private isInsideLine = false
  private held: string[] = []
  isOpen = true

  constructor(
    private readonly connection: SerialConnection,
    private readonly onLine: (line: string) => void,
    private readonly onClose: () => void,
  ) {
    const { stream } = connection
    stream.on('data', (bytes: Buffer) => this.receive(bytes.toString('latin1')))
    stream.on('error', () => this.isOpen && connection.close())
    stream.once('close', () => {
      this.isOpen = false
      this.stopJob()
      for (const question of this.questions) question.settle('')
      this.onClose()
    })
  }

  write(text: string | Uint8Array) {
    if (!this.isOpen) throw new Error('The serial port is closed')
    const line = typeof text !== 'string' || text.endsWith('\n') ? text : text + '\n'
    if (this.stream && this.isInsideLine && typeof line === 'string') this.held.push(line)
    else this.connection.stream.write(line)
  }

  /** The rest of the answer that begins with the command's word; the empty text when none comes in time. */
  ask(command: string, timeout: number): Promise<string> {
    const answer = this.hear(command.trim().split(/\s/, 1)[0], timeout)
    this.write(command)
    return answer
  }

  /** The rest of the next line that begins with a word, without asking for it. */
  hear(word: string, timeout: number): Promise<string> {
    return new Promise((resolve) => {
      const question: Question = {
        word,
        settle: (answer) => {
          clearTimeout(timer)
          this.questions.delete(question)
          resolve(answer)
        },
      }
      const timer = setTimeout(() => question.settle(''), timeout)
      this.questions.add(question)
    })
  }

  /**
   * Answers true when everything was sent and false when the sending was stopped. A paused machine takes nothing for
   * minutes, so there is no time limit.
   */
  async sendJob({ head, path, tail }: Job, onProgress: (share: number) => void): Promise<boolean> {
    if (this.stream) throw new Error('A job is being sent already')
    const stream = { unconfirmed: 0, stopped: !this.isOpen, wake: () => {} }
    this.stream = stream
    try {
      const total = Buffer.byteLength(head + tail) + (await stat(path)).size
      let sent = 0
      let lastReport = 0
      for await (const block of jobBlocks(head, path, tail)) {
        while (stream.unconfirmed + block.length > WINDOW && !stream.stopped)
          await new Promise<void>((resolve) => (stream.wake = resolve))
        if (stream.stopped) return false
        this.connection.stream.write(block)
        stream.unconfirmed += block.length
        sent += block.length
        this.isInsideLine = block[block.length - 1] !== 0x0a
        if (!this.isInsideLine) this.releaseHeld()
        if (Date.now() - lastReport < PROGRESS_INTERVAL) continue
        lastReport = Date.now()
        onProgress(sent / total)
      }
      onProgress(1)
      return true
    } finally {
      this.stream = null
      this.endLine()
    }
  }

  stopJob() {
    if (!this.stream) return
    this.stream.stopped = true
    this.stream.wake()
    this.endLine()
  }

  close(): Promise<void> {
    return new Promise((resolve) => {
      if (!this.isOpen) return resolve()
      this.connection.stream.once('close', () => resolve())
      this.connection.close()
    })
  }

  private endLine() {
    if (this.isInsideLine && this.isOpen) this.connection.stream.write('\n')
    this.isInsideLine = false
    this.releaseHeld()
  }

  private releaseHeld() {
    const lines = this.held
    this.held = []
    if (this.isOpen) for (const line of lines) this.connection.stream.write(line)
  }

  private receive(text: string) {
    const lines = (this.received + text).split('\n')
    this.received = lines.pop()!
    for (const line of lines) this.take(line.replace(/\r$/, ''))
  }

  private take(line: string) {
    const { stream } = this
    if (stream && line === 'ok512') {
      stream.unconfirmed -= BLOCK
      return stream.wake()
    }
    if (ENDING.test(line)) this.stopJob()
    for (const question of this.questions)
      if (line.startsWith(question.word) && !/\d/.test(line.charAt(question.word.length)))
        question.settle(line.slice(question.word.length).trim())
    if (line) this.onLine(line)
  }
}
