/** Ports at which a simulated machine answers beside its real ones, on its own loopback address. */
export const SIMULATION_PORTS = {
  /** Its page with picture and buttons. */
  panel: 8000,
  /** Its serial line. */
  cable: 8082,
}

const ONLY_LOOPBACK = '127.0.0.1'

/** Some systems know no loopback address but one: there the machines of a block share it, each by ports of its own. */
export const shareLoopback = (address: string, port: number) => ({
  host: ONLY_LOOPBACK,
  port: port + 100 * Number(address.split('.')[3]),
})

/** Where the stand-in cloud of a run is found, from any address of the run's block. */
export function simulatedCloud(address: string): { address: string; port: number } {
  const own = { address: address.replace(/\d+$/, '250'), port: 8000 }
  if (address !== ONLY_LOOPBACK) return own
  const { host, port } = shareLoopback(own.address, own.port)
  return { address: host, port }
}
