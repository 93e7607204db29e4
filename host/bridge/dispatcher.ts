import type { HostContext, HostService } from './service'

export interface BridgeRequest {
  id: number
  service: string
  method: string
  params?: unknown
}

interface BridgeReply {
  id: number
  /** 0 = success. */
  code: number
  data?: unknown
  message?: string
}

/** Hands each request to the method that it names, whichever door it came through. */
export class Dispatcher {
  private readonly services = new Map<string, HostService>()

  constructor(
    services: HostService[],
    private readonly log: HostContext['log'],
  ) {
    for (const service of services) this.services.set(service.name, service)
  }

  async handle(request: BridgeRequest): Promise<BridgeReply> {
    const { id, service, method, params } = request
    try {
      const methods = this.services.get(service)?.methods
      if (!methods || !Object.hasOwn(methods, method)) throw new Error(`${service}.${method} is not known to the host`)
      const data = await methods[method](...toArguments(params))
      return { id, code: 0, data }
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      this.log('warn', `${service}.${method} failed: ${message}`)
      return { id, code: 1, message }
    }
  }

  async close() {
    await Promise.allSettled([...this.services.values()].map(async (service) => service.close?.()))
  }
}

/** A list is a list of arguments; a record is the only argument; the empty text and the empty record are none. */
function toArguments(params: unknown): unknown[] {
  if (Array.isArray(params)) return params
  if (params == null || params === '') return []
  if (typeof params === 'object' && !Object.keys(params).length) return []
  return [params]
}
