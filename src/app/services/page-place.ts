import type { BridgeEvent } from '../bridge/broker'
import { DFService } from '../bridge/service'

/** Asks the host for the one place to work in: of all pages that it serves, in whichever browser, one has it. */
export class PagePlaceService extends DFService {
  constructor(
    private readonly onGiveWay: () => void,
    private readonly onHostLost: () => void,
  ) {
    super('qpage')
  }

  override processEvent({ eventName }: BridgeEvent): void {
    if (eventName === 'giveWay') this.onGiveWay()
    if (eventName === 'hostLost') this.onHostLost()
  }

  /** Whether this page may work. A phone has no others, and doesn't know the question. */
  enter = () => this.request<boolean>('enter').catch(() => true)
  /** Answers when the other page has saved its work, and tells whether this one may begin. */
  takeOver = () => this.request<boolean>('takeOver')
  leave = () => this.request('leave')
}
