import { WebSocket, type RawData } from 'ws'
import type { HostContext } from '../bridge/service'
import { readQuery } from './query'
import type { SocketHandler } from './server'

/** Codes that an endpoint may send; the others only describe what happened to a connection. */
const isSendable = (code: number) => code >= 1000 && ![1004, 1005, 1006, 1015].includes(code)

/** Joins a socket of the page to the machine that it names: the page's socket opens only when the machine's has. */
export function deviceSocket({ machineAddress, log }: HostContext): SocketHandler {
  return (request, accept, refuse) => {
    const target = URL.parse(`ws://${readQuery(request.url!).to}`)
    if (!target) return refuse(400)
    const { host, port } = machineAddress(target.hostname, Number(target.port) || 80)
    const machine = new WebSocket(`ws://${host}:${port}${target.pathname}`, { handshakeTimeout: 10_000 })
    machine.once('error', (error) => {
      log('debug', `socket to ${target.host}:`, error.message)
      refuse(502)
    })
    machine.once('open', () => {
      const page = accept()
      if (!page) return machine.terminate()
      joinSockets(page, machine)
      joinSockets(machine, page)
    })
  }
}

function joinSockets(from: WebSocket, to: WebSocket) {
  from.on('message', (data: RawData, isBinary) => {
    if (to.readyState === to.OPEN) to.send(data, { binary: isBinary })
  })
  from.on('error', () => to.terminate())
  from.on('close', (code, reason) => {
    if (isSendable(code)) to.close(code, reason)
    else to.terminate()
  })
}
