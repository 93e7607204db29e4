import type { AddressInfo, Server } from 'node:net'
import { shareLoopback } from '@/common/simulation'

/** Answers the port by which others know the server. */
export async function listen(server: Server, port: number, address: string): Promise<number> {
  try {
    return await listenAt(server, port, address)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRNOTAVAIL') throw error
    const shared = shareLoopback(address, port)
    await listenAt(server, shared.port, shared.host)
    return port
  }
}

function listenAt(server: Server, port: number, address: string) {
  return new Promise<number>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, address, () => {
      server.off('error', reject)
      resolve(port || (server.address() as AddressInfo).port)
    })
  })
}
