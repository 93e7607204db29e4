/*
 * Finds, downloads and installs a newer page through one ResourceUpdater, whose check result
 * carries over from step to step. checkUpdate has to come first: the download takes its address
 * from that result, and unpacking compares the file's digest with it. The path that update answers
 * goes to check or checkWithProgress, which unpack the archive and swap its contents into place.
 * Nothing restarts by itself; reboot is a separate call.
 */
import type { UpdateCheckResult } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { DeApi } from '../services/de-api'
import { replaceAll, type Replacement } from './replace-folders'
import { ResourceUpdater } from './resource-updater'

/**
 * A hundred steps of 15 ms keep the shown progress running for at least 1.5 seconds, in fractions
 * from 0.01 to 1.
 */
const STEPS = 100
const STEP_TIME = 15

interface HotFixParts {
  hasConsent(): boolean
  /** Folder of the device extensions that belong to this version of the application. */
  getExtensionFolder(): string
}

/** Replaces the application's own page on disk; the next start runs from the new files. */
export class AppHotFixManager {
  webVersion = ''
  private ownUpdater?: ResourceUpdater

  constructor(private readonly parts: HotFixParts) {}

  /**
   * Built at first use, so appDataPath is read then and not in the constructor; the path stays
   * fixed afterwards.
   */
  private get updater() {
    this.ownUpdater ??= new ResourceUpdater({
      resId: 'lmr-mobile-hotfix',
      dest: this.webResourcesPath + '/temp_web_resources',
    })
    return this.ownUpdater
  }

  get checkResult(): UpdateCheckResult | null {
    return this.updater.checkResult
  }

  get webResourcesPath(): string {
    return DeApi.appDataPath || ''
  }

  /** Looks for newer resources of the page. Without the user's consent nothing is asked, and the answer is false. */
  async checkUpdate(hostVersion: string, webVersion: string): Promise<UpdateCheckResult | null | false> {
    this.webVersion = webVersion
    if (!this.parts.hasConsent()) return false
    const filter = [{ key: 'mobileVersion', op: '==', values: hostVersion }]
    const result = await this.updater.check(true, webVersion, filter, 'mockWebVersion')
    appLogger.info('page update', result)
    return result
  }

  async update(onProgress?: (progress: number) => void): Promise<string | undefined> {
    if (!DeApi.fileHelper) throw new Error('fileHelper is undefined')
    return this.updater.download({ onProgress })
  }

  /** The shown progress runs beside the real work; the one that takes longer decides the end. */
  async checkWithProgress(file: string, onProgress: (progress: number) => void): Promise<void> {
    // allSettled waits for both, so a failed check is thrown only once the steps have ended too.
    // An error from onProgress itself is dropped.
    const [result] = await Promise.allSettled([this.check(file), reportSteps(onProgress)])
    if (result.status === 'rejected') throw result.reason
  }

  async check(file: string): Promise<void> {
    const files = DeApi.fileHelper
    const folder = await this.updater.unpack(file)
    try {
      await replaceAll(files, await this.findReplacements(folder))
      appLogger.info('=====> 升级成功')
    } finally {
      // Not awaited: a failed deletion is only logged and cannot hide an error from the
      // replacement.
      files.delete(folder).catch((error: unknown) => appLogger.warn('unpacked update stays', error))
    }
  }

  private async findReplacements(folder: string): Promise<Replacement[]> {
    const files = DeApi.fileHelper
    const main = this.webResourcesPath + '/main'
    const replacements: Replacement[] = []
    // A package with main/index.html replaces the whole main folder, so files it lacks disappear.
    // The other layout swaps just hotfix and index.html and leaves the rest of main alone.
    if (await files.exists(folder + '/main/index.html')) {
      replacements.push({ from: folder + '/main', to: main })
    } else if ((await files.exists(folder + '/hotfix')) && (await files.exists(folder + '/index.html'))) {
      for (const part of ['/hotfix', '/index.html']) replacements.push({ from: folder + part, to: main + part })
    } else {
      throw new Error("======>热更新包非法，缺少'hotfix'或'index.html'文件")
    }
    // Extensions join the same list, so they are swapped together with the page or not at all.
    // Entry exts/a replaces only a in the target folder.
    if (await files.exists(folder + '/exts')) {
      const target = this.parts.getExtensionFolder()
      for (const name of files.readdirSync(folder + '/exts'))
        replacements.push({ from: `${folder}/exts/${name}`, to: `${target}/${name}` })
    }
    return replacements
  }

  /**
   * Stops a running download only; unpacking and replacing go on.
   */
  cancelUpdate(): void {
    this.updater.dispose()
  }

  reboot(): Promise<unknown> {
    return DeApi.app.reloadData()
  }
}

async function reportSteps(onProgress: (progress: number) => void) {
  for (let step = 1; step <= STEPS; step++) {
    await new Promise((resolve) => setTimeout(resolve, STEP_TIME))
    onProgress(step / STEPS)
  }
}
