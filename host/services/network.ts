import { createSocket, type Socket } from 'node:dgram'
import { connect, createServer, isIPv4, type Server } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { CreateService } from '../bridge/service'

/** Datagrams get lost: the question is asked more than once. */
const REPEATS = [0, 400, 1500]
const SEARCH_TIME = 30_000
const CONNECT_TIME = 3000

const lanAddresses = () =>
  Object.values(networkInterfaces())
    .flat()
    .filter((address) => address?.family === 'IPv4' && !address.internal)
    .map((address) => address!.address)

/**
 * Finds machines on the networks of this computer and among the simulated ones. The setting "searchNetwork" false
 * leaves the real networks alone.
 */
export const createNetworkService: CreateService = ({ ownAddress, emit, log, machineAddress, settings }) => {
  let servers: Server[] = []
  let sockets: Socket[] = []
  let timers: NodeJS.Timeout[] = []

  const addresses = () => [...(settings.get('searchNetwork', true) ? lanAddresses() : []), ownAddress]

  function listenAt(address: string, port: number) {
    return new Promise<Server | null>((resolve) => {
      const server = createServer((socket) => {
        const peer = socket.remoteAddress
        socket.on('error', () => socket.destroy())
        socket.end()
        if (peer) emit('qnet', 'listenTcp', peer)
      })
      server.once('error', (error) => {
        log('warn', `No machine can answer at ${address}:${port}: ${error.message}`)
        resolve(null)
      })
      server.listen(port, address, () => resolve(server))
    })
  }

  function searchFrom(address: string, group: string, port: number) {
    const socket = createSocket('udp4')
    socket.on('error', (error) => log('warn', `No search from ${address}: ${error.message}`))
    socket.on('message', (message, sender) => {
      const answer = parseAnswer(message.toString())
      if (answer) emit('qnet', 'sendUdpData', JSON.stringify({ ip: sender.address, ...answer }))
    })
    const ask = () => socket.send(JSON.stringify({ ip: address }), port, group, () => {})
    socket.bind(0, address, () => {
      try {
        socket.setMulticastInterface(address)
        socket.setMulticastTTL(1)
        timers.push(...REPEATS.map((delay) => setTimeout(ask, delay)))
      } catch (error) {
        log('warn', `No search from ${address}: ${(error as Error).message}`)
      }
    })
    return socket
  }

  function dispose() {
    timers.forEach(clearTimeout)
    servers.forEach((server) => server.close())
    sockets.forEach((socket) => socket.close())
    timers = []
    servers = []
    sockets = []
  }

  return {
    name: 'qnet',
    methods: {
      getLocalIp: addresses,
      async listenTcp(port: number) {
        if (servers.length) return true
        const opened = await Promise.all(addresses().map((address) => listenAt(address, port)))
        servers = opened.filter((server) => server !== null)
        if (!servers.length) throw new Error(`Port ${port} is in use`)
        return true
      },
      sendUdpData(group: string, port: number) {
        if (!isIPv4(group)) throw new Error(`${group} is no address`)
        sockets.push(...addresses().map((address) => searchFrom(address, group, port)))
        timers.push(setTimeout(dispose, SEARCH_TIME))
        return true
      },
      /** Quicker than a request, and without the browser's limit of a few at once. */
      canConnect(ip: string, port: number) {
        if (!isIPv4(ip)) throw new Error(`${ip} is no address`)
        return new Promise<boolean>((resolve) => {
          const socket = connect({ ...machineAddress(ip, port), timeout: CONNECT_TIME })
          const settle = (isOpen: boolean) => {
            socket.destroy()
            resolve(isOpen)
          }
          socket.once('connect', () => settle(true))
          socket.once('timeout', () => settle(false))
          socket.on('error', () => settle(false))
        })
      },
      dispose() {
        dispose()
        return true
      },
    },
    close: dispose,
  }
}

function parseAnswer(text: string): Record<string, unknown> | null {
  try {
    const answer = JSON.parse(text)
    return answer && typeof answer === 'object' && !Array.isArray(answer) ? answer : null
  } catch {
    return null
  }
}
