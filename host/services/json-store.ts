import { readFileSync, renameSync } from 'node:fs'
import { replaceFile } from '../files/replace-file'

/** A small collection that lives in memory and in one file of the data folder. */
export class JsonStore<T> {
  private loaded?: T[]
  private saving: Promise<void> = Promise.resolve()

  constructor(private readonly file: string) {}

  /**
   * The stored items, read at first use: a file that cannot be read fails the calls that need it, not the start of the
   * host.
   */
  get items(): T[] {
    this.loaded ??= readItems(this.file)
    return this.loaded
  }

  replace(items: T[]) {
    this.items.splice(0, Infinity, ...items)
    return this.save()
  }

  /** One write after the other, so that the newest state is the last one written. */
  save(): Promise<void> {
    const write = () => replaceFile(this.file, JSON.stringify(this.items))
    this.saving = this.saving.then(write, write)
    return this.saving
  }
}

/** A damaged file is set aside, never written over. */
function readItems<T>(file: string): T[] {
  let text
  try {
    text = readFileSync(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    throw error
  }
  try {
    const items = JSON.parse(text)
    if (Array.isArray(items)) return items
  } catch {
    // The same as a file that holds something else.
  }
  renameSync(file, file + '.bad')
  return []
}
