import { noop } from 'es-toolkit'
import { fileHelper } from '@/app/files/file-helper'
import { projectFiles } from '@/app/files/project-files'
import { appLogger } from '@/app/log/app-logger'

/** The stored pictures of the open project's pages. */
export class PagePictures {
  private last = Promise.resolve()

  constructor(private readonly openProjectId: () => string) {}

  /** Changes pictures one after the other. Nobody has to wait for them, and nothing fails for want of one. */
  private change(change: (projectId: string) => Promise<unknown>): Promise<void> {
    const id = this.openProjectId()
    if (id)
      this.last = this.last
        .then(() => change(id))
        .then(noop, (error) => appLogger.warn('the stored picture of a page', error))
    return this.last
  }

  save(pageId: string, dataUrl: string | Promise<string>): Promise<void> {
    return this.change(async (id) => projectFiles.savePagePicture(id, pageId, await dataUrl))
  }

  remove(pageId: string): Promise<void> {
    return this.change((id) => projectFiles.removePagePicture(id, pageId))
  }

  /** A data address; empty when there is none. */
  async read(pageId: string): Promise<string> {
    const id = this.openProjectId()
    const path = id && (await projectFiles.findPagePicture(id, pageId))
    return path ? fileHelper.readText(path) : ''
  }

  /** A page that got another id keeps its picture; one without is no matter. */
  async move(from: string, to: string): Promise<void> {
    try {
      const picture = await this.read(from)
      if (!picture) return
      await this.save(to, picture)
      await this.remove(from)
    } catch (error) {
      appLogger.info('no picture of the page', from, error)
    }
  }
}
