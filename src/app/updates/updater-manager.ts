/*
 * Keeps a list of updaters and runs checks and downloads on the one with a given content id. A
 * failed check counts as no update, while a failed download rejects, with network trouble brought
 * into one form.
 */
import type { VersionFilter } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import type { DownloadOptions, ResourceUpdater } from './resource-updater'

export const NETWORK_DISCONNECT = 'NETWORK_DISCONNECT'

/**
 * A plain record and no Error, so callers recognise it by its name.
 */
const networkLoss = () => ({ name: NETWORK_DISCONNECT, message: 'network disconnect' })

/** The updaters of the device extensions by their content ids. */
export class UpdaterManager {
  readonly updaters: ResourceUpdater[] = []

  addUpdater(updater: ResourceUpdater): void {
    this.updaters.push(updater)
  }

  getUpdater(resId: string): ResourceUpdater | undefined {
    return this.updaters.find(({ checkOption }) => checkOption.resId === resId)
  }

  removeUpdater(resId: string): void {
    const others = this.updaters.filter(({ checkOption }) => checkOption.resId !== resId)
    // Changed in place, so whoever holds the array sees the removal.
    this.updaters.splice(0, Infinity, ...others)
  }

  async checkShouldUpdate(resId: string, version: string, filters?: VersionFilter[]): Promise<boolean> {
    try {
      // An id without an updater gives false.
      const result = await this.getUpdater(resId)?.check(true, version, filters)
      return result?.shouldUpdate ?? false
    } catch (error) {
      appLogger.error('update check failed', resId, error)
      return false
    }
  }

  /** Rejects with the network-loss record when the network goes away meanwhile. */
  async download(resId: string, options?: DownloadOptions): Promise<string | undefined> {
    if (!navigator.onLine) throw networkLoss()
    const updater = this.getUpdater(resId)
    let onOffline = () => {}
    const offline = new Promise<never>((_, reject) => {
      onOffline = () => {
        // Rejecting comes before dispose, so the network loss wins the race against the error of
        // the cancelled download.
        reject(networkLoss())
        updater?.dispose()
      }
      window.addEventListener('offline', onOffline)
    })
    try {
      return await Promise.race([updater?.download(options), offline])
    } catch (error) {
      throw (error as Error).message === 'networkError' ? networkLoss() : error
    } finally {
      // A listener left behind would cancel a later download of this updater when the network
      // drops.
      window.removeEventListener('offline', onOffline)
    }
  }
}
