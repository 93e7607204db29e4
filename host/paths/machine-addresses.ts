import { HOTSPOT_PORTS, shareLoopback } from '@/common/simulation'
import type { MachineAddress } from '../bridge/service'

/** Knows where a machine's address really leads. */
export class MachineAddresses {
  private readonly redirected = new Map<string, string>()

  /** `ownAddress` is 127.0.0.1 where the system has no block of loopback addresses to give. */
  constructor(private readonly ownAddress: string) {}

  redirect(ip: string, target: string | null) {
    if (target) this.redirected.set(ip, target)
    else this.redirected.delete(ip)
  }

  find(ip: string, asked: number): MachineAddress {
    const hotspot = this.redirected.get(ip)
    const host = hotspot ?? ip
    const port = hotspot ? asked + HOTSPOT_PORTS : asked
    const isShared = this.ownAddress === '127.0.0.1' && host.startsWith('127.') && host !== this.ownAddress
    return isShared ? shareLoopback(host, port) : { host, port }
  }
}
