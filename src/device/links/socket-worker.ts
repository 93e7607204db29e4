import { WorkerServer } from '@/workers/framework/worker-server'
import { SocketProtocol, type SocketReport } from './socket-protocol'

/** A page may not open sockets to machines; the host passes them on. */
function throughHost(url: string) {
  const { host } = new URL(url)
  return `${self.location.origin.replace(/^http/, 'ws')}/device-socket?to=${host}`
}

const { createSocket, closeSocket, execCmd } = new SocketProtocol({
  open: (url) => new WebSocket(throughHost(url)),
  report: (report: SocketReport) => server.send(report),
  log: (...about) => console.debug(...about),
})
const server = new WorkerServer({ createSocket, closeSocket, execCmd })
