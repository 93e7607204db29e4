import type { WebSocket } from 'ws'
import type { BridgeRequest, Dispatcher } from './dispatcher'
import type { HostContext } from './service'

/** Every open page, through whichever door: requests come in, replies and events go out. */
export class SocketBridge {
  private readonly pages = new Set<WebSocket>()

  constructor(
    private readonly dispatcher: () => Dispatcher,
    private readonly log: HostContext['log'],
  ) {}

  accept(socket: WebSocket) {
    this.pages.add(socket)
    socket.on('close', () => this.pages.delete(socket))
    socket.on('error', (error) => this.log('warn', 'bridge socket:', error.message))
    socket.on('message', async (data) => {
      const request = parseRequest(String(data))
      if (!request) return this.log('warn', 'bridge: a message that is no request was ignored')
      const reply = await this.dispatcher().handle(request)
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ type: 'response', data: reply }))
    })
  }

  emit(service: string, eventName: string, data: unknown) {
    const text = JSON.stringify({ data: { service, eventName, data } })
    for (const page of this.pages) if (page.readyState === page.OPEN) page.send(text)
  }

  close() {
    for (const page of this.pages) page.terminate()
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
