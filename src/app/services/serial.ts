import type { BridgeEvent } from '../bridge/broker'
import { EventEmitterService } from './discovery'

export interface SerialPortInfo {
  path: string
  vendorId?: string
  productId?: string
  serialNumber?: string
}

/** The host's serial ports. Events of a port are emitted under its path. */
export class SerialService extends EventEmitterService {
  constructor() {
    super('qserial')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    this.emit(eventName, data)
  }

  call = <T = any>(method: string, ...params: unknown[]): Promise<T> => this.request<T>(method, params)
  list = (filter?: object) => this.call<SerialPortInfo[]>('list', filter)
}
