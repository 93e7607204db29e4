import type { BridgeEvent } from '../bridge/broker'
import { isBrowser } from '../bridge/platform'
import { DFService } from '../bridge/service'
import { HOST_LIMIT_MS } from './time-limits'

/** Watches whether a connected machine still answers. */
export class PingService extends DFService {
  private readonly callbacks = new Map<string, () => void>()

  constructor() {
    super('qping')
  }

  override processEvent({ data }: BridgeEvent): void {
    if (!isBrowser()) this.callbacks.get(data[0])?.()
  }

  /** `timeout` is in seconds. Answers the function that ends the watch of a key. */
  pingHeartCheck = (
    key: string,
    onTimeout: () => void,
    { maxCount, timeout }: { maxCount: number; timeout: number },
  ): ((key: string) => void) => {
    this.callbacks.set(key, onTimeout)
    this.tell('pingHeartCheck', [key, maxCount, timeout], HOST_LIMIT_MS)
    return (stopped) => this.tell('pingHeartStop', [stopped], 3000)
  }

  isIgnorePingResult = (ignore: boolean, key: string): void =>
    this.tell('isIgnorePingResult', [ignore, key], HOST_LIMIT_MS)
}
