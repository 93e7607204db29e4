import { decodeAccessoryFrame, frameSubDeviceCommand, stripReplyChars } from '@/common/accessory-frame'
import { createInterval, createTimeout } from '@/common/timing'

/** Socket as the protocol needs it: the browser's own, or one that the host holds. */
export interface MachineSocket {
  binaryType?: string
  readonly readyState: number
  onopen: ((event?: any) => void) | null
  onclose: ((event: any) => void) | null
  onerror: ((event?: any) => void) | null
  onmessage: ((event: any) => void) | null
  send(data: string | Uint8Array<ArrayBuffer>): void
  close(code?: number, reason?: string): void
}

/** News of the socket that answer no request. */
export type SocketReport =
  | { type: 'open' | 'heartbeat'; data: true }
  | { type: 'message'; data: string }
  | { type: 'error'; data: unknown }
  | { type: 'close'; data: { reason: string; code: number } }

export interface SocketCommand {
  cmd: string
  /** A text follows the command, after a blank. */
  args?: unknown
  /** "get" waits for the reply. */
  type?: string
  /** Milliseconds. */
  timeout?: number
  /** Five bytes: the accessory's id and the way to it. */
  startCmd?: readonly number[]
  [option: string]: unknown
}

interface SocketMessage {
  command: string
  /** The accessory that a framed reply comes from. */
  deviceId?: number
}

interface SocketSurroundings {
  open(url: string): MachineSocket
  report(report: SocketReport): void
  log(...about: unknown[]): void
}

const OPEN = 1
const HEARTBEAT_INTERVAL = 1000
const LONGEST_SILENCE_MS = 10_000
const REPLY_WAIT = 5000
/** Other binary messages begin with a header that says nothing to us. */
const HEADER_LENGTH = 10

const toText = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')

export function parseSocketMessage(data: string | ArrayBuffer): SocketMessage {
  if (typeof data === 'string') return { command: data }
  const bytes = new Uint8Array(data)
  const reply = decodeAccessoryFrame(bytes)
  return reply ? { command: reply.text, deviceId: reply.deviceId } : { command: toText(bytes.subarray(HEADER_LENGTH)) }
}

/** Speaks with a machine over its socket; runs in a worker or in the page. */
export class SocketProtocol {
  private socket: MachineSocket | undefined
  private stopTimers = () => {}
  private readonly listeners = new Set<(message: SocketMessage) => void>()
  /** Looks like a hardware address; the machines answer to nothing else. */
  private readonly heartbeatId = Array.from(crypto.getRandomValues(new Uint8Array(6)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join(':')

  constructor(private readonly surroundings: SocketSurroundings) {}

  /** Resolves when the socket is open. With `isHeartbeat`, only what the machine sends counts as a sign of life. */
  createSocket = ({ url, isHeartbeat }: { url: string; isHeartbeat: boolean }): Promise<void> => {
    const { surroundings } = this
    const socket = surroundings.open(url)
    this.socket = socket
    socket.binaryType = 'arraybuffer'
    const silence = createTimeout(() => surroundings.log('=> socket message timeout', url), LONGEST_SILENCE_MS)
    const heartbeat = createInterval(() => {
      if (socket.readyState !== OPEN) return
      socket.send(this.heartbeatId)
      if (!isHeartbeat) surroundings.report({ type: 'heartbeat', data: true })
    }, HEARTBEAT_INTERVAL)
    const stopTimers = () => {
      silence.stop()
      heartbeat.stop()
    }
    this.stopTimers = stopTimers
    return new Promise((resolve, reject) => {
      socket.onopen = () => {
        surroundings.log('=> socket open', url)
        resolve()
        surroundings.report({ type: 'open', data: true })
        heartbeat.start()
      }
      socket.onmessage = ({ data }) => {
        if (isHeartbeat) surroundings.report({ type: 'heartbeat', data: true })
        silence.start(true)
        const message = parseSocketMessage(data)
        surroundings.report({ type: 'message', data: message.command })
        for (const listener of this.listeners) listener(message)
      }
      socket.onerror = () => {
        stopTimers()
        surroundings.log('=> socket error', url)
        surroundings.report({ type: 'error', data: { url } })
        reject(new Error(`no socket to ${url}`))
      }
      socket.onclose = ({ reason, code }: { reason: string; code: number }) => {
        stopTimers()
        surroundings.report({ type: 'close', data: { reason, code } })
        surroundings.log('=> socket closed', url, code)
        reject(new Error(`the socket to ${url} was closed`))
      }
    })
  }

  closeSocket = (): void => {
    this.surroundings.log('=> active close socket.')
    this.stopTimers()
    this.socket?.close(3001, 'active disconnect')
    this.socket = undefined
  }

  /** The reply to a "get", or an empty text when none comes in time; the command itself for all others. */
  execCmd = async (command: SocketCommand): Promise<unknown> => {
    const { cmd, args, type, startCmd } = command
    // Listens before it asks: the reply may come at once.
    const reply = type === 'get' ? this.waitForReply(command) : null
    if (startCmd) this.send(frameSubDeviceCommand([...startCmd, ...new TextEncoder().encode(cmd + '\n')]))
    else this.send((args && typeof args === 'string' ? `${cmd} ${args}` : cmd) + '\n')
    return reply ?? command
  }

  private send(data: string | Uint8Array): void {
    if (this.socket?.readyState === OPEN) this.socket.send(data as string)
  }

  private waitForReply({ cmd, startCmd, timeout = REPLY_WAIT }: SocketCommand): Promise<string> {
    const [word] = cmd.split(' ', 1)
    const valueOf = ({ command, deviceId }: SocketMessage): string | null => {
      const isOfAccessory = !!startCmd && deviceId === startCmd[0]
      const start = isOfAccessory ? word : cmd
      return command.startsWith(start) ? stripReplyChars(command, start) : null
    }
    return new Promise((resolve) => {
      const settle = (value: string) => {
        clearTimeout(timer)
        this.listeners.delete(listener)
        resolve(value)
      }
      const listener = (message: SocketMessage) => {
        const value = valueOf(message)
        if (value !== null) settle(value)
      }
      const timer = setTimeout(() => {
        this.surroundings.log(`get '${cmd}' data timeout.`)
        settle('')
      }, timeout)
      this.listeners.add(listener)
    })
  }
}
