import { HostSocket, type Request } from './host-socket'
import { pageId } from './page-id'

type PageMethod = (...params: any[]) => unknown

/** Does what a browser can do better than the host, and hands every other request on to the host. */
export class PageHost {
  private readonly own: Record<string, PageMethod> = {}
  private readonly waiting = new Map<string, { resolve: (data: any) => void; reject: (error: Error) => void }>()
  private readonly socket = new HostSocket((message) => this.receive(message), pageId)
  private count = 0

  constructor(private readonly deliver: (message: unknown) => void) {}

  /** Takes over methods of a service, by their names. */
  take(service: string, methods: Record<string, PageMethod>) {
    for (const [name, method] of Object.entries(methods)) this.own[`${service}.${name}`] = method
  }

  post(text: string) {
    const request = JSON.parse(text) as Request
    const method = this.own[`${request.service}.${request.method}`]
    if (!method) return this.socket.ask(request)
    // The method is called at once: a browser opens files and windows only within the user's click.
    let result: unknown
    try {
      result = method(...(Array.isArray(request.params) ? request.params : []))
    } catch (error) {
      result = Promise.reject(error)
    }
    Promise.resolve(result).then(
      (data) => this.reply(request.id, { code: 0, data }),
      (error) => this.reply(request.id, { code: 1, message: String(error?.message ?? error) }),
    )
  }

  /** Asks the host on the page's behalf. */
  call(service: string, method: string, ...params: unknown[]): Promise<any> {
    const id = `page-${++this.count}`
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject })
      this.socket.ask({ id, service, method, params })
    })
  }

  private reply(id: Request['id'], reply: object) {
    this.deliver({ type: 'response', data: { id, ...reply } })
  }

  private receive(message: any) {
    const own = message.type === 'response' && this.waiting.get(message.data.id)
    if (!own) return this.deliver(message)
    const { id, code, data, message: reason } = message.data
    this.waiting.delete(id)
    if (code === 0) own.resolve(data)
    else own.reject(new Error(reason))
  }
}
