import { EventEmitter } from 'eventemitter3'
import type { ProtocolEntry } from '@/common/protocol'
import type { Progress } from '../files/long-jobs'

/** Asks the host's serial service. */
export type SerialRequest = <T = any>(method: string, ...params: unknown[]) => Promise<T>

export interface SerialUpload {
  /** Path of the job file. */
  name?: string
  /** A program that is in no file yet. */
  data?: { gcode: string; name?: string }
  headCode?: string
  tailCode?: string
  /** The machine keeps the program under this name, and does not carry it out as it comes. */
  keepAs?: string
  onProgress?: Progress
  onCancel?: (cancel: () => void) => void
  [option: string]: unknown
}

interface SerialCallbacks {
  onReceive?: (line: string) => void
  onClose?: () => void
}

type Arguments = string | number | readonly (string | number)[]

const DEFAULT_WAIT = 1000

/** One open port. Emits "data" with each line of the machine, and "close". */
export class SerialPort extends EventEmitter {
  hasOpen = true
  private callbacks: SerialCallbacks = {}
  private onUpload: Progress | undefined

  constructor(
    /** The port's path. */
    readonly connectIdentify: string,
    private readonly ask: SerialRequest,
    private readonly store: (program: string) => Promise<string>,
  ) {
    super()
  }

  /** Takes what the host says about this port. */
  take(eventName: string, about: { data?: string; progress?: number }): void {
    if (eventName === 'uploadFile') return this.onUpload?.(about.progress!)
    if (eventName === 'data') {
      this.emit('data', about.data)
      this.callbacks.onReceive?.(about.data!)
    } else if (eventName === 'close') {
      this.hasOpen = false
      this.emit('close')
      this.callbacks.onClose?.()
    }
  }

  /** Answers the function that ends the listening. */
  onReceive(listener: (line: string) => void): () => void {
    this.on('data', listener)
    return () => void this.off('data', listener)
  }

  setCallbacks(callbacks: SerialCallbacks): void {
    this.callbacks = { ...this.callbacks, ...callbacks }
  }

  write(data: string | Iterable<number>): Promise<unknown> {
    return this.ask('write', this.connectIdentify, typeof data === 'string' ? data : Array.from(data))
  }

  /** Rest of the machine's answer after the command's word; empty when none came in time. */
  getData(command: string, args: Arguments = [], timeout = DEFAULT_WAIT): Promise<string> {
    return this.ask('getData', this.connectIdentify, command, [args].flat().join(' '), timeout)
  }

  setData(command: string, args: Arguments = []): Promise<unknown> {
    return this.ask('setData', this.connectIdentify, command, [args].flat().join(' '))
  }

  /** Streams a program; answers false when it was stopped. */
  async uploadFile({ name, data, headCode, tailCode, keepAs, onProgress, onCancel }: SerialUpload): Promise<boolean> {
    const path = name ?? (await this.store(data?.gcode ?? ''))
    this.onUpload = onProgress
    onCancel?.(() => void this.closeReadFile().catch(() => undefined))
    return this.ask('uploadFile', this.connectIdentify, { name: path, headCode, tailCode, keepAs })
  }

  closeReadFile(): Promise<unknown> {
    return this.ask('closeReadFile', this.connectIdentify)
  }

  close(): Promise<unknown> {
    return this.ask('close', this.connectIdentify)
  }

  /** One function for each row of a machine's table of commands. */
  apiParser(table: readonly ProtocolEntry[]): Record<string, (argument?: any) => Promise<any>> {
    return Object.fromEntries(table.map((row) => [row.name, (argument?: unknown) => this.run(row, argument)]))
  }

  private async run({ type, cmd = '', options = {} }: ProtocolEntry, argument: unknown): Promise<unknown> {
    const isBuilt = typeof cmd === 'function'
    const lines = isBuilt ? cmd(argument) : cmd
    const rest = !isBuilt && typeof argument === 'string' ? argument : []
    if (type !== 'get') {
      for (const line of [lines].flat()) await this.setData(line, rest)
      return undefined
    }
    const wait = options.timeout as number | undefined
    const address = options.startCmd as readonly number[] | undefined
    if (address) {
      const answer = await this.ask('askAccessory', this.connectIdentify, address, lines, wait ?? DEFAULT_WAIT)
      return options.dataTransform ? options.dataTransform(answer) : answer
    }
    const answer = Array.isArray(lines)
      ? await Promise.all(lines.map((line) => this.getData(line, rest, wait)))
      : await this.getData(lines, rest, wait)
    return options.dataTransform ? options.dataTransform(answer) : answer
  }
}
