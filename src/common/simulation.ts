/** Ports at which a simulated machine answers beside its real ones, on its own loopback address. */
export const SIMULATION_PORTS = {
  /** Its page with picture and buttons. */
  panel: 8000,
  /** Its serial line. */
  cable: 8082,
}

/** Where the stand-in cloud of a run is found, from any address of the run's block. */
export const simulatedCloud = (address: string) => ({ address: address.replace(/\d+$/, '250'), port: 8000 })
