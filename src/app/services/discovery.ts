import { isBrowser } from '../bridge/platform'
import type { BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'

type Listener = (...args: any[]) => void

export class EventEmitterService extends DFService {
  private readonly listeners = new Map<string, Listener[]>()

  on(name: string, listener: Listener): this {
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener])
    return this
  }

  off(name: string, listener?: Listener): this {
    if (listener) {
      const left = (this.listeners.get(name) ?? []).filter((other) => other !== listener)
      this.listeners.set(name, left)
    }
    return this
  }

  once(name: string, listener: Listener): this {
    const wrapped: Listener = (...args) => {
      this.off(name, wrapped)
      listener(...args)
    }
    return this.on(name, wrapped)
  }

  emit(name: string, ...args: unknown[]): this {
    for (const listener of this.listeners.get(name) ?? []) listener(...args)
    return this
  }
}

export interface FoundMachine {
  ip: string
  name?: string
  version?: string
  type?: string
}

const TCP_PORT = 20001
const MULTICAST_GROUP = '224.0.1.77'
const MULTICAST_PORT = 20000

/** Finds machines on the network; each that answers is emitted as "receiver". */
export class DiscoveryService extends EventEmitterService {
  constructor() {
    super('qnet')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    if (eventName === 'listenTcp') this.emit('receiver', { ip: data, type: 'UDP' } satisfies FoundMachine)
    else if (eventName === 'sendUdpData') this.emit('receiver', JSON.parse(data) as FoundMachine)
  }

  ip = () => this.request<string | string[]>('getLocalIp', {}, 5000)

  /** The answers come as events. */
  async list(): Promise<void> {
    await this.request('listenTcp', [TCP_PORT], 5000)
    this.request('sendUdpData', [MULTICAST_GROUP, MULTICAST_PORT], 30_000).catch((reason) => console.warn(reason))
  }

  dispose(): boolean | void {
    if (isBrowser()) return true
    this.request('dispose', [], 5000).catch((reason) => console.warn(reason))
  }
}
