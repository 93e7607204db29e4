import { randomUUID } from 'node:crypto'
import { existsSync, rmSync } from 'node:fs'
import { renameOver } from '../../files/replace-file'

interface Making {
  /** Files or folders that come out of it; the first one names the work. */
  places: string[]
  /** Writes them to their places with this ending. */
  make(ending: string): Promise<unknown>
  /** Ends `make` half way. */
  stop(ending: string): Promise<void>
  /** Takes a finished part to its place, unless it is no longer wanted. */
  settle?(part: string, place: string, isWanted: () => boolean): Promise<void>
}

/**
 * What is in the making. Results change hands in one step: no half one, and none of an older request that was ended, is
 * ever found at their places.
 */
export class Unfinished {
  private readonly works = new Map<string, () => Promise<void>>()

  async make({ places, make, stop, settle = renameOver }: Making): Promise<void> {
    const [name] = places
    const ending = `.${randomUUID()}.part`
    const end = () => stop(ending)
    const isWanted = () => this.works.get(name) === end
    this.works.set(name, end)
    try {
      await make(ending)
      if (!isWanted()) throw new Error('cancelled')
      for (const place of places) if (existsSync(place + ending)) await settle(place + ending, place, isWanted)
    } finally {
      for (const place of places) rmSync(place + ending, { force: true, recursive: true })
      if (isWanted()) this.works.delete(name)
    }
  }

  async end(name: string): Promise<void> {
    const end = this.works.get(name)
    this.works.delete(name)
    await end?.()
  }

  async endAll(): Promise<void> {
    await Promise.all([...this.works.keys()].map((name) => this.end(name)))
  }
}
