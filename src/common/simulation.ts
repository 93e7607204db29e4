/** Ports at which a simulated machine answers beside its real ones, on its own loopback address. */
export const SIMULATION_PORTS = {
  /** Its page with picture and buttons. */
  panel: 8000,
  /** Its serial line. */
  cable: 8082,
}
