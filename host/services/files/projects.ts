import { randomUUID } from 'node:crypto'
import { existsSync, statSync } from 'node:fs'
import { copyFile, mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { HostContext, HostMethod } from '../../bridge/service'
import { renameOver, replaceFile } from '../../files/replace-file'
import { uniqueStamp } from '../../files/unique-name'
import { isInside } from '../../paths/path-resolver'
import { ProjectShelf } from './project-shelf'

interface LocalInfo {
  name: string
  extId: string
  time: number
}

interface OpenInfo {
  name: string
  extId: string
  extInstanceId: string
  /** The local project that it was opened from, or what the page uses for "none yet". */
  fileId: string
  power: string
  created: number
}

/** Local projects, and the open ones that the page saves while it works on them. */
export class Projects {
  private readonly local: ProjectShelf<LocalInfo>
  private readonly open: ProjectShelf<OpenInfo>

  constructor(private readonly context: HostContext) {
    const folder = join(context.folders.root, 'projects')
    const isStaged = (path: string) => isInside(path, context.folders.temp)
    const lost = { name: 'Untitled', extId: '' }
    this.local = new ProjectShelf(join(folder, 'local'), isStaged, (time) => ({ ...lost, time }))
    this.open = new ProjectShelf(join(folder, 'open'), isStaged, (created) => ({
      ...lost,
      extInstanceId: '',
      fileId: '',
      power: '',
      created,
    }))
  }

  /** An id that is not known makes a new project, whatever the page uses for "none yet". */
  async saveLocal(name: string, path: string, fileId: unknown, shot: string, extId: string) {
    const id = this.local.find(fileId) ? String(fileId) : randomUUID()
    await this.local.store(id, this.resolve(path), this.resolve(shot), { name, extId: extId ?? '', time: Date.now() })
    return id
  }

  localProject(fileId: unknown) {
    const info = this.local.find(fileId)
    if (!info) return null
    const id = String(fileId)
    const path = this.local.projectFile(id)
    const file = statSync(path, { throwIfNoEntry: false })
    if (!file) return null
    const { pagePath } = this.context
    const shot = this.local.coverFile(id)
    return { fileId: id, ...info, path: pagePath(path), shot: shot && pagePath(shot), fileSize: file.size }
  }

  private openProject(id: string) {
    const { created: _, ...info } = this.open.find(id)!
    const shot = this.open.coverFile(id)
    const { pagePath } = this.context
    return { tempFileId: id, ...info, path: pagePath(this.open.projectFile(id)), shot: shot && pagePath(shot) }
  }

  private resolve(path: string) {
    return path && this.context.resolvePath(path)
  }

  private change(fileId: string, change: Partial<LocalInfo>) {
    const info = this.local.find(fileId)
    if (!info) throw new Error('There is no such project')
    return this.local.describe(String(fileId), { ...info, ...change })
  }

  private nameOfCopy(name: string) {
    const taken = new Set(this.local.list().map(([, info]) => info.name))
    const stem = name.replace(/\(\d+\)$/, '')
    for (let number = 1; ; number++) if (!taken.has(`${stem}(${number})`)) return `${stem}(${number})`
  }

  methods(): Record<string, HostMethod> {
    const { local, open, context } = this
    return {
      saveLmrFromPath: async (name: string, path: string, fileId: string, shot: string, extId: string) => ({
        fileId: await this.saveLocal(name, path, fileId, shot, extId),
      }),
      getLmrFileInfo: (fileId: string) => this.localProject(fileId),
      getAllLmrFile: () =>
        local
          .list()
          .sort(([, a], [, b]) => b.time - a.time)
          .flatMap(([id]) => this.localProject(id) ?? []),
      renameLMR: (fileId: string, name: string) => this.change(fileId, { name }).then(() => true),
      deleteLMR: (fileId: string) => local.remove(String(fileId)).then(() => true),
      copyLMR: async (fileId: string) => {
        const { name, path, shot, extId } = this.localProject(fileId) ?? {}
        if (!path) throw new Error('There is no such project')
        return { fileId: await this.saveLocal(this.nameOfCopy(name!), path, '', shot!, extId!) }
      },

      saveTempLmrFromPath: async (
        name: string,
        path: string,
        fileId: string,
        shot: string,
        extId: string,
        extInstanceId: string,
        tempFileId: string,
        power: string,
      ) => {
        const known = open.find(tempFileId)
        const id = known ? String(tempFileId) : randomUUID()
        await open.store(id, this.resolve(path), this.resolve(shot), {
          name,
          extId: extId ?? '',
          extInstanceId: extInstanceId ?? '',
          fileId: String(fileId ?? ''),
          power: String(power ?? ''),
          created: known?.created ?? Date.now(),
        })
        return this.openProject(id)
      },
      getAllTempLmrFile: () =>
        open
          .list()
          .sort(([, a], [, b]) => a.created - b.created)
          .map(([id]) => this.openProject(id)),
      updateTempLmrInfo: async (
        tempFileId: string,
        fileId: string,
        name: string,
        extId: string,
        extInstanceId: string,
        power: string,
      ) => {
        const info = open.find(tempFileId)
        if (!info) throw new Error('There is no such project')
        await open.describe(String(tempFileId), { ...info, fileId, name, extId, extInstanceId, power })
        return this.openProject(String(tempFileId))
      },
      deleteTempLMR: (tempFileId: string) => open.remove(String(tempFileId)).then(() => true),
      deleteAllTempLmrFile: async () => {
        for (const [id] of open.list()) await open.remove(id)
        return true
      },

      /** The copy keeps its name, from which a project that is opened takes its own. */
      copyFileToTemporaryPath: async (path: string) => {
        const source = context.resolvePath(path)
        const copy = join(context.folders.temp, 'copies', uniqueStamp(), basename(source))
        await mkdir(dirname(copy), { recursive: true })
        await copyFile(source, copy)
        return context.pagePath(copy)
      },
      saveMultiCanvasShotImg: async (tempFileId: string, page: string, picture: string) => {
        await replaceFile(open.pageFile(tempFileId, page), picture)
        return true
      },
      getMultiCanvasShotImgPath: (tempFileId: string, page: string) => {
        const path = open.pageFile(tempFileId, page)
        return existsSync(path) ? context.pagePath(path) : ''
      },
      deleteMultiCanvasShotImg: (tempFileId: string, page: string) =>
        rm(open.pageFile(tempFileId, page), { force: true }).then(() => true),

      /** Keeps one copy for a project that no store holds yet. */
      autoSave2Tmp: async (path: string, ...about: unknown[]) => {
        const kept = join(context.folders.root, 'projects', 'auto-saved')
        await replaceFile(kept + '.json', JSON.stringify(about))
        await mkdir(dirname(kept), { recursive: true })
        await renameOver(context.resolvePath(path, 'write'), kept + '.lmr')
        return context.pagePath(kept + '.lmr')
      },
    }
  }
}
