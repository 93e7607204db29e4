import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { copyFile, mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceFile, replaceWith } from '../../files/replace-file'

const INFO = 'info.json'
const PROJECT = 'project.lmr'
const COVER = 'cover'

/** Projects on the disk: each has a folder with its file, its cover and what is known about it. */
export class ProjectShelf<Info extends object> {
  private readonly infos = new Map<string, Info>()

  constructor(
    private readonly folder: string,
    /** Files that were written only to be stored may be moved; all others are copied. */
    private readonly isStaged: (path: string) => boolean,
  ) {
    if (!existsSync(folder)) return
    for (const id of readdirSync(folder)) {
      const info = readInfo(join(folder, id, INFO))
      if (info) this.infos.set(id, info as Info)
    }
  }

  list(): [id: string, info: Info][] {
    return [...this.infos]
  }

  find(id: unknown): Info | undefined {
    return this.infos.get(String(id))
  }

  projectFile(id: string) {
    return join(this.folder, id, PROJECT)
  }

  /** The empty text when the project has no cover. */
  coverFile(id: string) {
    return this.existing(id, COVER)
  }

  pageFile(id: unknown, page: unknown) {
    if (!this.find(id)) throw new Error('There is no such project')
    return join(this.folder, String(id), `page-${String(page).replace(/[^\w-]/g, '_')}`)
  }

  async store(id: string, project: string, cover: string, info: Info) {
    await mkdir(join(this.folder, id), { recursive: true })
    await this.place(project, this.projectFile(id))
    if (cover && existsSync(cover)) await this.place(cover, join(this.folder, id, COVER))
    else await rm(join(this.folder, id, COVER), { force: true })
    await this.describe(id, info)
  }

  async describe(id: string, info: Info) {
    await replaceFile(join(this.folder, id, INFO), JSON.stringify(info))
    this.infos.set(id, info)
  }

  async remove(id: string) {
    if (!this.infos.delete(id)) throw new Error('There is no such project')
    await rm(join(this.folder, id), { recursive: true, force: true })
  }

  private existing(id: string, name: string) {
    const path = join(this.folder, id, name)
    return existsSync(path) ? path : ''
  }

  private async place(from: string, to: string) {
    if (this.isStaged(from)) await rename(from, to)
    else await replaceWith(to, (part) => copyFile(from, part))
  }
}

function readInfo(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
