import { randomBytes } from 'node:crypto'
import { createWriteStream, renameSync } from 'node:fs'
import { mkdir, rm, stat, truncate, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'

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
    await renameOver(part, path)
  } catch (error) {
    await rm(part, { force: true })
    throw error
  }
}

/** Between the tries to replace a file that is open elsewhere (ms). */
const PAUSES = [20, 40, 80, 160, 320, 640, 740]
const runningPauses = new Map<string, Promise<void>>()

/**
 * Moves a file or folder to the place of another. Where Windows refuses that, since somebody reads one of the two, it
 * tries again for two seconds, as long as the file is wanted.
 */
export async function renameOver(from: string, to: string, isWanted = () => true): Promise<void> {
  // Nobody overtakes those who wait: the newest file comes last.
  while (runningPauses.has(to)) await runningPauses.get(to)
  for (let tries = 0; ; tries++) {
    if (!isWanted()) throw new Error('cancelled')
    try {
      renameSync(from, to)
      return
    } catch (error) {
      if (tries === PAUSES.length || !isOpenElsewhere(error)) throw error
    }
    const pause = wait(PAUSES[tries])
    runningPauses.set(to, pause)
    await pause
    runningPauses.delete(to)
  }
}

/** Whether Windows refused a change because another program, or this one, has the file open: mostly for a moment. */
export function isOpenElsewhere(error: unknown): boolean {
  const { code = '' } = error as NodeJS.ErrnoException
  return process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes(code)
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
