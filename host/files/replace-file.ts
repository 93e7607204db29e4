import { randomBytes } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rename, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'

/** A name of its own: one that is as long as the system permits has no room for an ending. */
export const partBeside = (path: string) => join(dirname(path), `${randomBytes(8).toString('hex')}.part`)

/** Writes beside the target and renames, so that a write that ends half-way leaves the old file. */
export async function replaceFile(path: string, content: Readable | Uint8Array | string) {
  await replaceWith(path, (part) =>
    typeof content === 'string' || content instanceof Uint8Array
      ? writeFile(part, content)
      : pipeline(content, createWriteStream(part)),
  )
}

/** The same for content that something else writes into the file whose path it is given. */
export async function replaceWith(path: string, write: (part: string) => Promise<unknown>) {
  await mkdir(dirname(path), { recursive: true })
  const part = partBeside(path)
  try {
    await write(part)
    await rename(part, path)
  } catch (error) {
    await rm(part, { force: true })
    throw error
  }
}

/** Adds to the end of a file; what a broken-off append had written is taken back. */
export async function appendToFile(path: string, content: Readable) {
  await mkdir(dirname(path), { recursive: true })
  const size = (await stat(path).catch(() => null))?.size ?? 0
  try {
    await pipeline(content, createWriteStream(path, { flags: 'a' }))
  } catch (error) {
    await truncate(path, size).catch(() => undefined)
    throw error
  }
}
