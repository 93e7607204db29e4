import { createServer } from 'node:net'
import type { Duplex } from 'node:stream'
import type { Link } from '../device'
import { STREAM_BLOCK } from '../motion/program'
import { serialLine } from '../serial-line'
import { runCommand } from './commands'
import type { TkMachine } from './tk-machine'

/** Lines that are obeyed at once, even between the lines of a streamed program. */
const URGENT = /^\s*M(8|22|66|9[6-9]|100|108|116|304|309|310|318|319|2000|2002)\b/

/** Announces a firmware file and its size; the file follows as it is. */
const FIRMWARE = /^\s*M2003 S(\d+)\s*$/

/** The serial line: streamed programs and firmware come between its commands. */
export function cableLink(port: number, machine: TkMachine, upgrade: (bytes: Buffer) => void): Link {
  const cables = new Set<Duplex>()
  const write = (line: string) => cables.forEach((cable) => cable.write(line + '\n'))

  function obey(line: string) {
    const outcome = runCommand(machine, line)
    if (!outcome && line.trim()) machine.feed(line)
    if (outcome || line.trim()) write(outcome?.answer ?? 'ok')
  }

  const server = createServer((socket) => {
    const cable = serialLine(socket, machine)
    let rest = ''
    let isInsideLine = false
    let firmware: { size: number; confirmed: number } | null = null
    cables.add(cable)
    cable.setEncoding('latin1')
    cable.on('close', () => {
      cables.delete(cable)
      // Without its cable a streamed job gets no further.
      if (!cables.size && machine.streamedJob) machine.stop()
    })
    cable.on('data', (text: string) => {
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
  return { port, server, drop: () => cables.forEach((cable) => cable.destroy()) }
}
