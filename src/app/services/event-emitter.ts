import { DFService } from '../bridge/service'

type Listener = (...args: any[]) => void

/** A service whose events anyone may follow. */
export class EventEmitterService extends DFService {
  private readonly listeners = new Map<string, Listener[]>()

  on(name: string, listener: Listener): this {
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), listener])
    return this
  }

  off(name: string, listener?: Listener): this {
    const left = this.listeners.get(name)?.filter((other) => other !== listener)
    if (left) this.listeners.set(name, left)
    return this
  }

  once(name: string, listener: Listener): this {
    const wrapped: Listener = (...args) => {
      this.off(name, wrapped)
      listener(...args)
    }
    return this.on(name, wrapped)
  }

  emit(name: string, ...args: unknown[]): this {
    for (const listener of this.listeners.get(name) ?? []) listener(...args)
    return this
  }
}
