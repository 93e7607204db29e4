import { once } from 'node:events'
import type { Socket } from 'node:net'
import { Duplex } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { noop } from 'es-toolkit'

/** A byte goes between two further bits. */
const BITS_PER_BYTE = 10

/**
 * The machine's end of a serial line, which a TCP connection carries. First comes the line's rate, as a driver tells it
 * to an adapter. Bytes take as long as it says, by the machine's clock; those on their way are lost when the cable is
 * pulled.
 */
export function serialLine(socket: Socket, clock: { readonly timeFactor: number }): Duplex {
  let bitsPerSecond = Infinity

  async function carry({ length }: Buffer) {
    const duration = (length * BITS_PER_BYTE * 1000) / bitsPerSecond / clock.timeFactor
    // Timers are no finer.
    if (duration >= 1) await wait(duration)
  }

  const line = new Duplex({
    read: noop,
    write: (bytes, _, done) => void carry(bytes).then(() => socket.write(bytes, () => done())),
    destroy(error, done) {
      socket.destroy()
      done(error)
    },
  })

  async function listen() {
    await once(socket, 'readable')
    bitsPerSecond = socket.read(4).readUInt32BE()
    for await (const bytes of socket) {
      await carry(bytes)
      line.push(bytes)
    }
  }
  socket.setNoDelay(true)
  // Whether the cable was pulled or the port was closed, the line has ended.
  listen()
    .catch(noop)
    .finally(() => line.destroy())
  return line
}
