import type { Around } from '../job/job'

/** Answer of a machine; only its reader knows its type. */
export type Answer = any

/** One row of a machine's call table. */
export interface Call {
  /** The method of requests over the network. */
  readonly url?: string
  /** The port, where it is not the machines' common one. */
  readonly port?: number
  readonly method?: 'get' | 'post' | 'put'
  readonly params?: Readonly<Record<string, string>>
  readonly headers?: Readonly<Record<string, string>>
  /** Data that are always sent; a caller's record is laid over them. */
  readonly data?: object
  /** The form in which the answer is read. In texts digits stay what they are. */
  readonly responseType?: 'blob' | 'arraybuffer' | 'text'
  /** Calls that are sent at the same time; one without an answer is an error among the answers. */
  readonly list?: readonly Call[]
  /** Milliseconds; 0 is no limit. */
  readonly timeout?: number
  /** What is sent for the data of a request. */
  write?(data: unknown): unknown

  /** The line for links that speak in lines; the request's text follows it. Several are sent at the same time. */
  readonly line?: string | readonly string[]
  /** The address of an accessory behind the machine, which is told the line in a frame. */
  readonly address?: readonly number[]

  /** What the answer means. */
  read?(answer: Answer): unknown
}
export type CallTable = Readonly<Record<string, Call>>

export interface Request {
  readonly params?: object
  readonly data?: unknown
  readonly text?: string
  readonly timeout?: number
  readonly signal?: AbortSignal
  onUploadProgress?(event: { loaded: number }): void
  onDownloadProgress?(event: { loaded: number; total?: number }): void
}

/** A table as functions: each is called by its row's name and answers what the row reads. */
export type Calls<Table extends CallTable> = {
  readonly [Name in keyof Table]: (
    request?: Request,
  ) => Promise<Table[Name] extends { read(answer: Answer): infer Result } ? Awaited<Result> : unknown>
}

export interface Transfer {
  readonly signal: AbortSignal
  onProgress(fraction: number): void
}

export interface UploadAbout {
  readonly url?: string
  readonly around?: Around
  readonly isBare?: boolean
  readonly keepAs?: string
}

/** A connection to a machine, over the network or a cable. */
export interface Link {
  readonly kind: 'WIFI' | 'SERIAL'
  /** Aborted when the machine is lost or left. All that waits for an answer ends with it. */
  readonly closed: AbortSignal
  /** Every line from now on; those that came before are handed on first. */
  onLine(listener: (line: string) => void): void
  calls<Table extends CallTable>(table: Table): Calls<Table>
  /** Listens from now on, for half a minute or longer: ask first for the line, then send what it answers. */
  next(line: string | RegExp, signal?: AbortSignal, limit?: number): Promise<string>
  /**
   * The host sends the file, and what is to stand around it, in a form or bare. A machine that takes it may be silent
   * meanwhile. On a cable it is kept under a name, or without one carried out as it comes.
   */
  upload(path: string, transfer: Transfer, about?: UploadAbout): Promise<Answer>
  /** Installs firmware from a file; on cables only. */
  flash?(path: string, size: number, onProgress: (sent: number) => void): Promise<unknown>
}
