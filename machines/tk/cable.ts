import { createServer, type Socket } from 'node:net'
import type { Link } from '../device'
import { STREAM_BLOCK } from '../motion/program'
import { runCommand } from './commands'
import type { TkMachine } from './tk-machine'

/** Lines that are obeyed at once, even between the lines of a streamed program. */
const URGENT = /^\s*M(8|22|66|9[6-9]|100|108|116|304|309|310|318|319|2000|2002)\b/

/** Announces a firmware file and its size; the file follows as it is. */
const FIRMWARE = /^\s*M2003 S(\d+)\s*$/

/** The serial line, carried by a TCP connection: what goes in on one side comes out on the other. */
export function cableLink(port: number, machine: TkMachine, upgrade: (bytes: Buffer) => void): Link {
  const sockets = new Set<Socket>()
  const write = (line: string) => sockets.forEach((socket) => socket.write(line + '\n'))

  function obey(line: string) {
    const outcome = runCommand(machine, line)
    if (!outcome && line.trim()) machine.feed(line)
    if (outcome || line.trim()) write(outcome?.answer ?? 'ok')
  }

  const server = createServer((socket) => {
    let rest = ''
    let isInsideLine = false
    let firmware: { size: number; confirmed: number } | null = null
    sockets.add(socket)
    socket.setNoDelay(true)
    socket.setEncoding('latin1')
    socket.on('error', () => socket.destroy())
    socket.on('close', () => {
      sockets.delete(socket)
      // Without its cable a streamed job gets no further.
      if (!sockets.size && machine.streamedJob) machine.stop()
    })
    socket.on('data', (text: string) => {
      rest += text
      while (rest) {
        if (firmware) {
          const { size } = firmware
          const taken = Math.min(rest.length, size)
          for (; firmware.confirmed + STREAM_BLOCK <= taken; firmware.confirmed += STREAM_BLOCK) write('ok512')
          if (taken < size) return
          upgrade(Buffer.from(rest.slice(0, size), 'latin1'))
          write('M2003 done')
          firmware = null
          rest = ''
          return
        }
        const end = rest.indexOf('\n') + 1
        const job = machine.streamedJob
        if (!end) {
          if (!job || rest.length < STREAM_BLOCK) return
          // A long line is taken in pieces, or its block would never be confirmed.
          job.push(rest)
          rest = ''
          isInsideLine = true
          return
        }
        const line = rest.slice(0, end)
        rest = rest.slice(end)
        const announced = !job && FIRMWARE.exec(line)
        if (announced) {
          firmware = { size: Number(announced[1]), confirmed: 0 }
          write('M2003 ready')
        } else if (job && (isInsideLine || !URGENT.test(line))) job.push(line)
        else obey(line)
        isInsideLine = false
      }
    })
  })
  machine.on('word', (_, word) => write(word))
  machine.on('block', () => write('ok512'))
  return { port, server, drop: () => sockets.forEach((socket) => socket.destroy()) }
}
