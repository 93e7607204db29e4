import type { WebSocket } from 'ws'
import { sleep } from '@/common/timing'
import type { BridgeRequest, Dispatcher } from './dispatcher'
import type { HostContext } from './service'

/**
 * Milliseconds in which a page comes back that is loaded anew. A page that was closed keeps the next one waiting as
 * long.
 */
const LONGEST_RELOAD = 500
/** Milliseconds in which pages find a host that has begun anew. */
const LONGEST_RETURN = 2000

/** Every open page, through whichever door: requests come in, replies and events go out. */
export class SocketBridge {
  /** The pages, with the names that they give themselves. */
  private readonly pages = new Map<WebSocket, string | undefined>()
  /** Time at which a page was last seen, by its name. */
  private readonly left = new Map<string | undefined, number>()
  private readonly began = Date.now()

  constructor(
    private readonly dispatcher: () => Dispatcher,
    private readonly log: HostContext['log'],
  ) {}

  accept(socket: WebSocket, name?: string) {
    this.pages.set(socket, name)
    socket.on('close', () => {
      this.pages.delete(socket)
      this.left.set(name, Date.now())
    })
    socket.on('error', (error) => this.log('warn', 'bridge socket:', error.message))
    socket.on('message', async (data) => {
      const request = parseRequest(String(data))
      if (!request) return this.log('warn', 'bridge: a message that is no request was ignored')
      const reply = await this.dispatcher().handle(request)
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ type: 'response', data: reply }))
    })
  }

  /** Whether a page is open; one that is away for a moment is waited for. */
  async isPageOpen(name: string): Promise<boolean> {
    while (![...this.pages.values()].includes(name)) {
      const left = this.left.get(name)
      const limit = left === undefined ? this.began + LONGEST_RETURN : left + LONGEST_RELOAD
      if (Date.now() > limit) return false
      await sleep(50)
    }
    return true
  }

  emit(service: string, eventName: string, data: unknown) {
    const text = JSON.stringify({ data: { service, eventName, data } })
    for (const page of this.pages.keys()) if (page.readyState === page.OPEN) page.send(text)
  }

  close() {
    for (const page of this.pages.keys()) page.terminate()
  }
}

function parseRequest(text: string): BridgeRequest | null {
  try {
    const request = JSON.parse(text)
    return typeof request?.service === 'string' && typeof request.method === 'string' ? request : null
  } catch {
    return null
  }
}
