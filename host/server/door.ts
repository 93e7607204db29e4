import { randomBytes, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

/** Decides who may come in: only pages that this host has served, from its own origin. */
export class Door {
  private readonly token = randomBytes(32).toString('hex')
  private port = 0
  private hosts = new Set<string>()

  /** Names the addresses at which the page is reached, once they are known. */
  open(addresses: string[], port: number) {
    this.port = port
    this.hosts = new Set([...addresses, 'localhost'].map((address) => `${address}:${port}`))
  }

  /** The port is part of the name because cookies of one address are shared by all its ports. */
  private get cookieName() {
    return `lathmere-${this.port}`
  }

  cookie() {
    return `${this.cookieName}=${this.token}; Path=/; HttpOnly; SameSite=Strict`
  }

  /** A page under a foreign name (its address turned to this computer) is refused even the page itself. */
  knowsHost(request: IncomingMessage) {
    return this.hosts.has(request.headers.host ?? '')
  }

  admits(request: IncomingMessage): boolean {
    const { origin, 'sec-fetch-site': site } = request.headers
    if (origin !== undefined && !this.isOwnOrigin(origin)) return false
    if (site !== undefined && site !== 'same-origin' && site !== 'none' && !this.isOwnOrigin(origin)) return false
    return this.hasToken(request)
  }

  isOwnOrigin(origin: string | undefined) {
    return !!origin && origin.startsWith('http://') && this.hosts.has(origin.slice('http://'.length))
  }

  private hasToken(request: IncomingMessage) {
    const prefix = this.cookieName + '='
    const values = (request.headers.cookie ?? '').split(/;\s*/).filter((pair) => pair.startsWith(prefix))
    return values.some((pair) => isSame(pair.slice(prefix.length), this.token))
  }
}

function isSame(given: string, wanted: string) {
  return given.length === wanted.length && timingSafeEqual(Buffer.from(given), Buffer.from(wanted))
}
