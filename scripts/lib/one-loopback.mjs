// Tests give each machine an address of its own, but a Mac has no loopback address except 127.0.0.1. There, servers at
// other addresses listen at any free port of this one, and a file in the temporary folder tells which: the processes of
// a test find each other by it, and tests that run side by side never meet.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, Server, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const ONLY_ADDRESS = '127.0.0.1'
const CLOSED_PORT = 1
/** Above it nobody has a port that others have too: a host that asks for one gets it, for browsers know no notes. */
const LAST_COMMON_PORT = 20_001
const folder = join(tmpdir(), 'lathmere-loopback')

const isMissing = (address) => typeof address === 'string' && address.startsWith('127.') && address !== ONLY_ADDRESS
const noteOf = (address, port) => join(folder, `${address}:${port}`)

function readPort(address, port) {
  try {
    return Number(readFileSync(noteOf(address, port), 'utf8'))
  } catch {
    return CLOSED_PORT
  }
}

/** What leads Chromium to the servers that listen now; hosts have the ports by which it knows them. */
export function browserOptions() {
  if (!globalThis.sharesLoopback) return []
  const rules = readdirSync(folder).map((place) => `MAP ${place} ${ONLY_ADDRESS}:${readPort(...place.split(':'))}`)
  return [`--host-resolver-rules=${[...rules, `MAP 127.* ${ONLY_ADDRESS}`].join()}`]
}

const canListenAt = (address) =>
  new Promise((resolve) => {
    const server = createServer().once('error', () => resolve(false))
    server.listen(0, address, () => server.close(() => resolve(true)))
  })

const notes = new Set()

function removeNote(note) {
  rmSync(note, { force: true })
  notes.delete(note)
}

function shareAddress() {
  process.once('exit', () => notes.forEach(removeNote))

  const { listen } = Server.prototype
  Server.prototype.listen = function (port, address, ...rest) {
    if (!isMissing(address) || port > 65_535) return listen.call(this, port, address, ...rest)
    this.prependOnceListener('listening', () => {
      const { port: taken } = this.address()
      const note = noteOf(address, port || taken)
      writeFileSync(note, String(taken))
      notes.add(note)
      this.once('close', () => removeNote(note))
    })
    return listen.call(this, port > LAST_COMMON_PORT ? port : 0, ONLY_ADDRESS, ...rest)
  }

  const { connect } = Socket.prototype
  Socket.prototype.connect = function (...args) {
    // Node itself hands on its options in a list.
    const options = Array.isArray(args[0]) ? args[0][0] : args[0]
    if (isMissing(options?.host)) {
      const port = readPort(options.host, options.port)
      Object.assign(options, { host: ONLY_ADDRESS, port, localAddress: undefined })
    }
    return connect.apply(this, args)
  }
}

if (!globalThis.sharesLoopback && !(await canListenAt('127.77.0.1'))) {
  globalThis.sharesLoopback = true
  mkdirSync(folder, { recursive: true })
  shareAddress()
}
