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

  processEvent(_event: BridgeEvent): void {
    // Most services are only asked.
  }
}
