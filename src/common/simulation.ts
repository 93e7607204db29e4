/** Ports at which a simulated machine answers beside its real ones, on its own loopback address. */
export const SIMULATION_PORTS = {
  /** Its page with picture and buttons. */
  panel: 8000,
  /** Its serial line. */
  cable: 8082,
}

/** Offset of a machine's ports in its own network: from the home's it isn't found there. */
export const HOTSPOT_PORTS = 10_000

const ONLY_LOOPBACK = '127.0.0.1'

/** Some systems know no loopback address but one: there the machines of a block share it, each by ports of its own. */
export const shareLoopback = (address: string, port: number) => ({
  host: ONLY_LOOPBACK,
  port: port + 100 * Number(address.split('.')[3]),
})

/** A place of a run beside its machines, from any address of the run's block. */
function placeBeside(address: string, last: number): { address: string; port: number } {
  const own = { address: address.replace(/\d+$/, String(last)), port: SIMULATION_PORTS.panel }
  if (address !== ONLY_LOOPBACK) return own
  const { host, port } = shareLoopback(own.address, own.port)
  return { address: host, port }
}

/** Address of the stand-in cloud. */
export const simulatedCloud = (address: string) => placeBeside(address, 250)

/** Address of the accessories: of their page, and of the radio link to them. */
export const simulatedAccessories = (address: string) => placeBeside(address, 249)
