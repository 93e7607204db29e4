/*
 * Serves a serial line over TCP and sorts its byte stream into accessory frames, text lines and
 * raw files announced by a line. Each connection has its own buffer, arriving file and held moves,
 * while text answers and the machine's own words go to all open cables. While a file is arriving
 * it takes the bytes first; otherwise the buffer is cut at the end of a frame or line.
 */
import { createServer } from 'node:net'
import type { Duplex } from 'node:stream'
import type { Accessories } from '../accessories/accessories'
import type { Link } from '../device'
import { STREAM_BLOCK, TextProgram } from '../motion/program'
import { serialLine } from '../serial-line'
import type { BoardUpdates } from './boards'
import type { Bz1Machine } from './bz1-machine'
import { isMove } from './commands'

/** The bytes between which the words of accessories stand. */
const FRAME = { start: 0xf0, end: 0xf7 }
/** Announces a file and its size; the file follows as it is. */
const FILE = /^M325 "([^"]+)" S(\d+)$/
/** Milliseconds of silence after which a file counts as broken off. */
const LONGEST_SILENCE_MS = 1000
/** Milliseconds that it takes to store a file. */
const STORING_TIME_MS = 50

interface Arriving {
  name: string
  size: number
  parts: Buffer[]
  got: number
  confirmed: number
  watch: NodeJS.Timeout
}

/** The serial line: the same words as over the network, and files between them. */
export function cableLink(
  port: number,
  machine: Bz1Machine,
  accessories: Accessories,
  boards: BoardUpdates,
  obey: (message: string) => string | undefined,
): Link {
  const cables = new Set<Duplex>()
  const write = (line: string) => cables.forEach((cable) => cable.write(line + '\n'))

  // The name picks the receiver, and the result later decides between done and fail: a job is
  // wrapped as a program in memory, and an unknown name goes to the boards.
  function keep(name: string, bytes: Buffer): boolean {
    if (name === 'tmp.gcode') return machine.keepJob(() => new TextProgram(String(bytes)))
    return name === 'frame.gcode' ? machine.storeFrame(String(bytes)) : boards.keep(name, bytes)
  }

  const server = createServer((socket) => {
    const cable = serialLine(socket, machine)
    let rest: Buffer = Buffer.alloc(0)
    let file: Arriving | undefined
    /** Lines of one move belong together. */
    const moves: string[] = []
    cables.add(cable)
    cable.on('close', () => cables.delete(cable))

    const giveUp = () => {
      file = undefined
    }

    function takePart(arriving: Arriving) {
      // Takes no more than the file still lacks: with size 1000, 900 got and 150 waiting, 100
      // bytes join the file and 50 stay to be read as lines.
      const part = rest.subarray(0, arriving.size - arriving.got)
      rest = rest.subarray(part.length)
      arriving.parts.push(part)
      arriving.got += part.length
      // Counts whole blocks, so a part that ends inside a block is confirmed once later bytes fill
      // it; a shorter tail gets no ok512.
      for (; arriving.confirmed + STREAM_BLOCK <= arriving.got; arriving.confirmed += STREAM_BLOCK) write('ok512')
      clearTimeout(arriving.watch)
      if (arriving.got < arriving.size) {
        arriving.watch = setTimeout(giveUp, LONGEST_SILENCE_MS)
        return
      }
      file = undefined
      const isKept = keep(arriving.name, Buffer.concat(arriving.parts))
      setTimeout(() => write(isKept ? 'M325 done' : 'M325 fail'), STORING_TIME_MS)
    }

    function obeyAndAnswer(message: string) {
      const answer = obey(message)
      if (answer !== undefined) write(answer)
    }

    function takeLine(line: string) {
      if (isMove(line)) {
        moves.push(line)
        return
      }
      // Held moves go out as one message before this line is handled, which keeps the sender's
      // order; splice also empties the list.
      if (moves.length) obeyAndAnswer(moves.splice(0).join('\n'))
      const [, board, accessory] = /^M811 S(\d)(?: A(\d+))?$/.exec(line) ?? []
      const [, name, size] = FILE.exec(line) ?? []
      if (accessory) boards.passOn(accessory)
      else if (board) boards.burn(board)
      else if (name) {
        const watch = setTimeout(giveUp, LONGEST_SILENCE_MS)
        file = { name, size: Number(size), parts: [], got: 0, confirmed: 0, watch }
        write('M325 ready')
      } else if (line) obeyAndAnswer(line)
    }

    cable.on('data', (bytes: Buffer) => {
      rest = Buffer.concat([rest, bytes])
      while (rest.length) {
        if (file) {
          takePart(file)
          continue
        }
        const isFrame = rest[0] === FRAME.start
        const end = rest.indexOf(isFrame ? FRAME.end : 0x0a) + 1
        // Without an end indexOf gives -1, so this is 0 and the unfinished piece waits in the
        // buffer for more bytes.
        if (!end) return
        const piece = rest.subarray(0, end)
        rest = rest.subarray(end)
        const reply = isFrame ? accessories.answer(piece) : undefined
        if (reply) cable.write(reply)
        else if (!isFrame) takeLine(piece.toString().trim())
      }
      // An empty line matches no command, so this just releases the moves still held once the
      // buffer is used up.
      takeLine('')
    })
  })
  machine.on('word', (_, word) => write(word))
  return { port, server, drop: () => cables.forEach((cable) => cable.destroy()) }
}
