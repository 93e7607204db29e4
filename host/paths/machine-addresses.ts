import type { MachineAddress } from '../bridge/service'

/** Knows where a machine's address really leads. */
export class MachineAddresses {
  private readonly redirected = new Map<string, string>()

  redirect(ip: string, target: string | null) {
    if (target) this.redirected.set(ip, target)
    else this.redirected.delete(ip)
  }

  find(ip: string, port: number): MachineAddress {
    return { host: this.redirected.get(ip) ?? ip, port }
  }
}
