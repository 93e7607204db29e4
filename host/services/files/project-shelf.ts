import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { copyFile, mkdir, open, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { renameOver, replaceFile, replaceWith } from '../../files/replace-file'

const INFO = 'info.json'
const PROJECT = 'project.lmr'
const COVER = 'cover'

/**
 * Projects on the disk: each has a folder with its file, its cover and what is known about it. The file decides whether
 * there is a project: it comes last and goes first.
 */
export class ProjectShelf<Info extends object> {
  private readonly infos = new Map<string, Info>()

  constructor(
    private readonly folder: string,
    /** Files that were written only to be stored may be moved; all others are copied. */
    private readonly isStaged: (path: string) => boolean,
    /** Describes a project of which only the file is left. */
    describeLost: (savedAt: number) => Info,
  ) {
    if (!existsSync(folder)) return
    for (const id of readdirSync(folder)) {
      const project = this.projectFile(id)
      if (!existsSync(project)) continue
      const info = readInfo(join(folder, id, INFO)) as Info | null
      this.infos.set(id, info ?? describeLost(statSync(project).mtimeMs))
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
    const folder = join(this.folder, id)
    try {
      await mkdir(folder, { recursive: true })
      await this.writeInfo(id, info)
      if (cover && existsSync(cover)) await this.place(cover, join(folder, COVER))
      else await rm(join(folder, COVER), { force: true })
      await this.place(project, this.projectFile(id))
    } catch (error) {
      if (!this.infos.has(id)) await rm(folder, { recursive: true, force: true })
      // Files left behind on a full disk would take the room of the next try.
      for (const path of [project, cover]) if (path && this.isStaged(path)) await rm(path, { force: true })
      throw error
    }
    this.infos.set(id, info)
  }

  async describe(id: string, info: Info) {
    await this.writeInfo(id, info)
    this.infos.set(id, info)
  }

  private writeInfo(id: string, info: Info) {
    return replaceFile(join(this.folder, id, INFO), JSON.stringify(info))
  }

  async remove(id: string) {
    if (!this.infos.delete(id)) throw new Error('There is no such project')
    await rm(this.projectFile(id), { force: true })
    await rm(join(this.folder, id), { recursive: true, force: true })
  }

  private existing(id: string, name: string) {
    const path = join(this.folder, id, name)
    return existsSync(path) ? path : ''
  }

  private async place(from: string, to: string) {
    if (!this.isStaged(from)) return replaceWith(to, (part) => copyFile(from, part))
    await writeThrough(from)
    await renameOver(from, to)
  }
}

/** A power cut must not leave an empty file in the place of the old one. */
async function writeThrough(path: string) {
  const file = await open(path, 'r+')
  await file.sync().finally(() => file.close())
}

function readInfo(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return null
  }
}
