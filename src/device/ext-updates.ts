import { newId } from '@/common/ids'
import { forThisApplication } from '@/app/cloud/versions'
import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import { ResourceUpdater } from '@/app/updates/resource-updater'
import { UpdaterManager } from '@/app/updates/updater-manager'
import type { Machine } from '@/extension-framework'
import type { ExtManager } from './ext-manager'
import type { ExtPackages } from './ext-packages'
import type { ExtUpdateWay } from './types'

/** "TK2-V1.2.0.ext", perhaps with more behind the version. */
const PACKAGE_NAME = /^([^-]+)(?:-.*)?-V[^-]+(?:-.*)?\.ext$/

/** Brings newer packages: those of the content service, and files that the user opens. */
export class ExtUpdates {
  private readonly updaters = new UpdaterManager()
  /** Models whose newer package waits for the next start. */
  readonly updated = new Set<string>()

  constructor(
    private readonly manager: ExtManager,
    private readonly packages: ExtPackages,
  ) {}

  async checkShouldUpdate({ model }: Machine, platform = 'mobile'): Promise<boolean> {
    const { extContentId } = model
    if (!extContentId) return false
    if (!this.updaters.getUpdater(extContentId)) {
      const dest = `${this.packages.root}/${DeApi.version}`
      this.updaters.addUpdater(new ResourceUpdater({ resId: extContentId, dest }))
    }
    return this.updaters.checkShouldUpdate(extContentId, model.version, forThisApplication(platform))
  }

  /** Fetches a package and lays it ready for the next start. The running one stays. */
  async updateExt({ model }: Machine, way: ExtUpdateWay): Promise<void> {
    const { id, extContentId = '' } = model
    const updater = this.updaters.getUpdater(extContentId)
    if (!updater) throw new Error(`no update is known for ${id}`)
    appLogger.info('extension update', id, way)
    const archive = await this.updaters.download(updater.checkOption.resId, { useTimestamp: true })
    if (!archive) throw new Error('nothing was downloaded')
    const folder = await updater.unpack(archive)
    try {
      await this.packages.checkFolder(folder, id)
      await this.stage(folder, id)
    } finally {
      this.remove(folder)
    }
    this.updated.add(id)
  }

  /** The model whose package the file holds by its name; the name becomes a path, so only known ones pass. */
  modelOfFile(path: string): string {
    const [, name] = PACKAGE_NAME.exec(path.slice(path.lastIndexOf('/') + 1)) ?? []
    if (!name || !this.manager.entryOf(name)) throw new Error('扩展名称不合法')
    return name
  }

  /** Installs a package that the user opened. */
  async addExtFile(path: string): Promise<string> {
    const extId = this.modelOfFile(path)
    const files = DeApi.fileHelper
    // Only a checked package may lie where the next start looks for new ones.
    const folder = `${DeApi.appDataPath}/temporary/opened-${newId()}`
    try {
      await files.unzipFile(path, folder)
      if (!(await files.exists(`${folder}/index.js`))) {
        appLogger.warn('===> 扩展文件的index不存在', path)
        throw new Error('扩展文件的index不存在')
      }
      await this.packages.install(extId, folder)
      return extId
    } finally {
      this.remove(folder)
    }
  }

  private async stage(folder: string, extId: string): Promise<void> {
    const target = `${this.packages.root}/temp/${extId}`
    if (await DeApi.fileHelper.exists(target)) await DeApi.fileHelper.delete(target)
    await DeApi.fileHelper.copy(folder, target)
  }

  private remove(path: string): void {
    DeApi.fileHelper.delete(path).catch((error: unknown) => appLogger.warn('left behind', path, error))
  }
}
