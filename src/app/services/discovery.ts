import type { BridgeEvent } from '../bridge/broker'
import { isBrowser } from '../bridge/platform'
import { EventEmitterService } from './event-emitter'
import { HOST_LIMIT_MS } from './time-limits'

export interface FoundMachine {
  ip: string
  name?: string
  version?: string
  type?: string
}

const TCP_PORT = 20001
const MULTICAST_GROUP = '224.0.1.77'
const MULTICAST_PORT = 20000
const MACHINE_PORT = 8080

/** Finds machines on the network; each that answers is emitted as "receiver". */
export class DiscoveryService extends EventEmitterService {
  constructor() {
    super('qnet')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    if (eventName === 'listenTcp') this.emit('receiver', { ip: data, type: 'UDP' } satisfies FoundMachine)
    else if (eventName === 'sendUdpData') this.emit('receiver', JSON.parse(data) as FoundMachine)
  }

  /** A computer has several addresses. */
  ip = () => this.request<string | string[]>('getLocalIp', {}, HOST_LIMIT_MS)

  /** The answers come as events. */
  list = async (): Promise<void> => {
    await this.request('listenTcp', [TCP_PORT], HOST_LIMIT_MS)
    this.tell('sendUdpData', [MULTICAST_GROUP, MULTICAST_PORT], 30_000)
  }

  /** Whether anything listens where a machine would; a host that cannot tell leaves it open. */
  canConnect = (ip: string) => this.request<boolean>('canConnect', [ip, MACHINE_PORT], HOST_LIMIT_MS).catch(() => true)

  dispose = (): boolean | void => {
    if (isBrowser()) return true
    this.tell('dispose', [], HOST_LIMIT_MS)
  }
}
