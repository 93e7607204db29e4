import { createReadStream } from 'node:fs'

export const BLOCK_BYTES = 512

/**
 * Cuts a job into blocks, read from the file piece by piece. A block ends with a line wherever it can, so that commands
 * may go between two blocks.
 */
export async function* jobBlocks(head: string, path: string, tail: string): AsyncGenerator<Buffer> {
  let rest: Buffer = Buffer.alloc(0)
  for await (const piece of joined(head, path, tail)) {
    rest = rest.length ? Buffer.concat([rest, piece]) : piece
    while (rest.length >= BLOCK_BYTES) {
      const end = rest.lastIndexOf(0x0a, BLOCK_BYTES - 1) + 1 || BLOCK_BYTES
      yield rest.subarray(0, end)
      rest = rest.subarray(end)
    }
  }
  if (rest.length) yield rest
}

async function* joined(head: string, path: string, tail: string): AsyncGenerator<Buffer> {
  yield Buffer.from(head)
  yield* createReadStream(path)
  yield Buffer.from(tail)
}
