import { middleCenter, type BridgeEvent, type MiddleCenter } from './broker'

/** One service of the native host. */
export abstract class DFService {
  constructor(
    readonly serviceName: string,
    private readonly broker: MiddleCenter = middleCenter,
  ) {
    this.broker.registerService([this])
  }

  readonly request = <T = any>(method: string, params: unknown = {}, timeout?: number): Promise<T> =>
    this.broker.request<T>({ service: this.serviceName, method, params, timeout })

  /** Sends a request whose answer nobody waits for; the broker has written down a failure. */
  protected tell(method: string, params: unknown = {}, timeout?: number): void {
    this.request(method, params, timeout).catch(() => undefined)
  }

  processEvent(_event: BridgeEvent): void {
    // Most services are only asked.
  }
}

/** A service whose host has nothing to tell by itself: an event for it is a mistake that the host should hear of. */
export abstract class SilentService extends DFService {
  override processEvent(_event: BridgeEvent): void {
    throw new Error('Method not implemented.')
  }
}
