import { appLogger } from '@/app/log/app-logger'
import { DeApi } from '@/app/services/de-api'
import { replaceAll } from '@/app/updates/replace-folders'
import { FRAMEWORK_API, type Model } from '@/extension-framework'
import type { DeviceConfigCard, ExtensionEntry } from './types'

interface Manifest {
  extId: string
  version: string
  frameworkApi: string
}

const majorVersion = (version: unknown) => String(version).split('.')[0]

/**
 * The machine packages in the data folder. Each holds the code of one model and was built apart from the application.
 */
export class ExtPackages {
  get root(): string {
    return `${DeApi.appDataPath}/exts`
  }

  folderOf(extId: string): string {
    return `${this.root}/${extId}`
  }

  async readTable(): Promise<ExtensionEntry[]> {
    return (await this.importFile(`${this.root}/index.js`)).default
  }

  /** Nothing for a model that is in the table only. */
  async readCard(extId: string): Promise<DeviceConfigCard | undefined> {
    const path = `${this.folderOf(extId)}/deviceConfig.js`
    return (await DeApi.fileHelper.exists(path)) ? (await this.importFile(path)).deviceConfig : undefined
  }

  /** Refuses a package before its code runs: against another framework it would fail in ways that nobody foresees. */
  async checkFolder(folder: string, extId: string): Promise<Manifest> {
    const manifest = await DeApi.fileHelper.readJSON<Manifest>(`${folder}/ext.json`)
    if (manifest.extId !== extId) throw new Error(`the package holds ${manifest.extId}`)
    if (majorVersion(manifest.frameworkApi) !== majorVersion(FRAMEWORK_API))
      throw new Error(`it was made for framework ${manifest.frameworkApi}, this is ${FRAMEWORK_API}`)
    return manifest
  }

  async importModel(extId: string): Promise<Model> {
    const folder = this.folderOf(extId)
    await this.checkFolder(folder, extId)
    const { model } = await this.importFile(`${folder}/index.js`)
    await this.linkStyles(extId, `${folder}/index.css`)
    return model
  }

  /** Puts a package in the place of the installed one, whole or not at all. */
  async install(extId: string, folder: string): Promise<void> {
    await this.checkFolder(folder, extId)
    await replaceAll(DeApi.fileHelper, [{ from: folder, to: this.folderOf(extId) }])
  }

  /** The address changes with the file, and with it those of all that it imports from beside it. */
  private async importFile(path: string): Promise<any> {
    const address = await DeApi.app.url2InterceptorUrl(path)
    return import(/* @vite-ignore */ new URL(address, location.href).href)
  }

  private async linkStyles(extId: string, path: string): Promise<void> {
    const old = document.querySelector<HTMLLinkElement>(`link[data-ext="${extId}"]`)
    try {
      if (!(await DeApi.fileHelper.exists(path))) return old?.remove()
      const { href } = new URL(await DeApi.app.url2InterceptorUrl(path), location.href)
      if (old?.href === href) return
      const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href })
      link.dataset.ext = extId
      document.head.append(link)
      old?.remove()
    } catch (error) {
      appLogger.warn('no styles', extId, error)
    }
  }
}
