import { HOST_ENDED } from '@/common/host-failures'
import { showLost } from './lost-notice'

const FIRST_WAIT = 250
const LONGEST_WAIT = 1000
/** A host that is only started anew is back before the page says anything. */
const QUIET_LOSS_MS = 2000

export interface Request {
  id: number | string
  service: string
  method: string
  params?: unknown
}

/** One connection to the host that comes back by itself; what is asked meanwhile waits. */
export class HostSocket {
  private socket!: WebSocket
  private waiting: Request[] = []
  private readonly unanswered = new Set<Request['id']>()
  private wait = FIRST_WAIT

  private lostAt: number | undefined

  constructor(
    private readonly onMessage: (message: any) => void,
    private readonly pageId: string,
  ) {
    this.open()
  }

  ask(request: Request) {
    if (this.socket.readyState !== WebSocket.OPEN) {
      this.waiting.push(request)
      return
    }
    this.unanswered.add(request.id)
    this.socket.send(JSON.stringify(request))
  }

  private open() {
    this.socket = new WebSocket(`ws://${location.host}/bridge?page=${this.pageId}`)
    this.socket.onmessage = ({ data }) => {
      const message = JSON.parse(data)
      if (message.type === 'response') this.unanswered.delete(message.data.id)
      this.onMessage(message)
    }
    this.socket.onopen = () => {
      this.wait = FIRST_WAIT
      this.lostAt = undefined
      showLost(false)
      for (const request of this.waiting.splice(0)) this.ask(request)
    }
    this.socket.onclose = () => {
      this.lostAt ??= Date.now()
      if (Date.now() - this.lostAt >= QUIET_LOSS_MS) showLost(true)
      setTimeout(() => this.reopen(), this.wait)
      this.giveUp()
    }
  }

  /** A host that has ended answers nothing more, and whoever waits for it would wait for ever. */
  private giveUp() {
    const lost = [...this.unanswered]
    this.unanswered.clear()
    for (const id of lost) this.onMessage({ type: 'response', data: { id, code: 1, message: HOST_ENDED } })
    // Files and cables go on telling of their work after the first answer, and another page may take this one's place.
    for (const service of ['qfile', 'qserial', 'qpage']) this.onMessage({ data: { service, eventName: 'hostLost' } })
  }

  /** In older browsers, a host that was started anew knows this page only after it has served it a new cookie. */
  private async reopen() {
    this.wait = Math.min(this.wait * 2, LONGEST_WAIT)
    await fetch('/', { cache: 'no-store' }).catch(() => undefined)
    this.open()
  }
}
