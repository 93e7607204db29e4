const FIRST_WAIT = 250
const LONGEST_WAIT = 5000

/** One connection to the host that comes back by itself; what is sent meanwhile waits. */
export class HostSocket {
  private socket!: WebSocket
  private waiting: string[] = []
  private wait = FIRST_WAIT

  constructor(private readonly onMessage: (text: string) => void) {
    this.open()
  }

  send(text: string) {
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(text)
    else this.waiting.push(text)
  }

  private open() {
    this.socket = new WebSocket(`ws://${location.host}/bridge`)
    this.socket.onmessage = ({ data }) => this.onMessage(data)
    this.socket.onopen = () => {
      this.wait = FIRST_WAIT
      for (const text of this.waiting.splice(0)) this.socket.send(text)
    }
    this.socket.onclose = () => setTimeout(() => this.reopen(), this.wait)
  }

  /** A host that was started anew knows this page only after it has served it a new cookie. */
  private async reopen() {
    this.wait = Math.min(this.wait * 2, LONGEST_WAIT)
    await fetch('/', { cache: 'no-store' }).catch(() => undefined)
    this.open()
  }
}
