import { rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { Folders } from '../bridge/service'
import { fileStat } from './send-file'

const timeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0

/** The page's own files: those that an update has put into the data folder come before the built ones. */
export class PageFiles {
  private readonly folders: string[]

  constructor({ root, main }: Folders) {
    const updated = join(root, 'main')
    // An update was made for the version that it changed, not for one that was built later.
    if (timeOf(join(main, 'index.html')) > timeOf(join(updated, 'index.html')))
      rmSync(updated, { recursive: true, force: true })
    this.folders = [updated, main]
  }

  /** `path` is free of parts that lead upwards. */
  async find(path: string) {
    for (const folder of this.folders) if (await fileStat(join(folder, path))) return join(folder, path)
    return null
  }
}
