import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { Folders } from '../bridge/service'
import { fileStat } from './send-file'

const timeOf = (folder: string) => statSync(join(folder, 'index.html'), { throwIfNoEntry: false })?.mtimeMs ?? 0

/** The page's own files: those that an update has put into the data folder lie over the built ones. */
export class PageFiles {
  private readonly updated: string

  constructor(private readonly folders: Folders) {
    this.updated = join(folders.root, 'main')
  }

  /** `path` is free of parts that lead upwards. */
  async find(path: string) {
    const { main } = this.folders
    // An update was made for the version that it changed, not for one that was built later.
    const folders = timeOf(this.updated) > timeOf(main) ? [this.updated, main] : [main]
    for (const folder of folders) if (await fileStat(join(folder, path))) return join(folder, path)
    return null
  }
}
