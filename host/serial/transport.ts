import { connect } from 'node:net'
import type { Duplex } from 'node:stream'
import { SIMULATION_PORTS } from '@/common/simulation'
import type { HostContext } from '../bridge/service'
import { findSimulatedMachines } from '../services/simulated-machines'

interface SerialPortInfo {
  path: string
  vendorId?: string
  productId?: string
}

export interface SerialConnection {
  /** Closes when the cable is pulled. */
  stream: Duplex
  close(): void
}

/** Source of serial ports; simulated machines offer theirs in the same form as real ones. */
export interface SerialTransport {
  list(): Promise<SerialPortInfo[]>
  open(path: string, baudRate: number): Promise<SerialConnection>
}

const systemPorts: SerialTransport = {
  async list() {
    const { SerialPort } = await import('serialport')
    const ports = await SerialPort.list()
    return ports.map(({ path, vendorId, productId }) => ({ path, vendorId, productId }))
  },
  async open(path, baudRate) {
    const { SerialPort } = await import('serialport')
    return new Promise((resolve, reject) => {
      const port = new SerialPort({ path, baudRate }, (error) => {
        if (error) reject(error)
        else resolve({ stream: port, close: () => port.close() })
      })
    })
  },
}

const SIMULATED = '/dev/ttySIM'

/** Ports of the simulated machines in this run's block of addresses; the number in the path is the address's last. */
export function simulatedPorts(context: HostContext): SerialTransport {
  return {
    async list() {
      const machines = await findSimulatedMachines(context)
      return machines
        .filter(({ state }) => state !== 'off')
        .map(({ address }) => ({
          path: SIMULATED + address.split('.')[3],
          vendorId: '1a86',
          productId: '7523',
        }))
    },
    open(path, baudRate) {
      const machine = context.ownAddress.replace(/\d+$/, path.slice(SIMULATED.length))
      const { host, port } = context.machineAddress(machine, SIMULATION_PORTS.cable)
      return new Promise((resolve, reject) => {
        const socket = connect(port, host, () => {
          socket.off('error', reject)
          // The machine's end of the line is as slow as a real one.
          const rate = Buffer.alloc(4)
          rate.writeUInt32BE(baudRate)
          socket.write(rate)
          resolve({ stream: socket, close: () => socket.destroy() })
        })
        socket.setNoDelay(true)
        socket.once('error', reject)
      })
    },
  }
}

/** Real ports and simulated ones side by side. */
export function allPorts(context: HostContext): SerialTransport {
  const simulated = simulatedPorts(context)
  return {
    async list() {
      const real = systemPorts.list().catch((error): SerialPortInfo[] => {
        context.log('warn', `The serial ports cannot be listed: ${error.message}`)
        return []
      })
      return (await Promise.all([real, simulated.list()])).flat()
    },
    open: (path, baudRate) => (path.startsWith(SIMULATED) ? simulated : systemPorts).open(path, baudRate),
  }
}
