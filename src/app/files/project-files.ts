import { saveFileWithFetch, type FileBody } from './file-server'
import { fileHelper, type FileHelper } from './file-helper'
import type { Progress } from './long-jobs'

/** A project file of the user. */
export interface ProjectFileInfo {
  fileId: string
  name: string
  path: string
  shot: string
  extId: string
  /** The time, which only lists have. */
  time?: number
  fileSize?: number
}

/** Details that are stored with a project file. An empty id makes a new one. */
interface ProjectFileAbout {
  name: string
  fileId: string
  extId: string
  /** The open project of which it is written. */
  tempFileId?: string
}

/** Details that are stored with an open project. An empty id of its own makes a new one. */
interface OpenProjectAbout {
  name: string
  /** The project file to which it belongs; empty while there is none. */
  fileId: string
  tempFileId: string
  extId: string
  extInstanceId: string
  power: unknown
}

export interface OpenProjectInfo extends ProjectFileInfo, OpenProjectAbout {}

/** Storage of a user's files in the cloud. */
export interface CloudSpace {
  storage: string
  domain: string
  token: string
  uid: unknown
}

/** Projects on disk: the user's files, the copies that are open, and what goes to the cloud or comes from there. */
class ProjectFiles {
  constructor(private readonly files: FileHelper) {}

  private ask<T = any>(method: string, ...params: unknown[]): Promise<T> {
    return this.files.request<T>(method, params)
  }

  // Project files

  list = () => this.ask<ProjectFileInfo[]>('getAllLmrFile')
  find = (fileId: string) => this.ask<ProjectFileInfo | null>('getLmrFileInfo', fileId)
  rename = (fileId: string, name: string) => this.ask('renameLMR', fileId, name)
  remove = (fileId: string) => this.ask('deleteLMR', fileId)
  copy = (fileId: string) => this.ask('copyLMR', fileId)
  share = (fileId: string) => this.ask('shareLMR', fileId)

  /** Writes a project file from a copy in the temporary folder, and its picture. */
  save = ({ name, fileId, extId, tempFileId }: ProjectFileAbout, path: string, cover: string) =>
    this.ask<{ fileId: string }>('saveLmrFromPath', name, path, fileId, cover, extId, tempFileId)

  async saveParts(about: ProjectFileAbout, parts: string[], cover: FileBody): Promise<{ fileId: string }> {
    const { path, coverPath } = await this.stage(parts, cover)
    return this.save({ tempFileId: '', ...about }, path, coverPath)
  }

  // Open projects

  listOpen = () => this.ask<OpenProjectInfo[]>('getAllTempLmrFile')
  removeOpen = (tempFileId: string) => this.ask('deleteTempLMR', tempFileId)
  removeAllOpen = () => this.ask('deleteAllTempLmrFile')

  describeOpen = ({ tempFileId, fileId, name, extId, extInstanceId, power }: OpenProjectAbout) =>
    this.ask('updateTempLmrInfo', tempFileId, fileId, name, extId, extInstanceId, power)

  /** Keeps an open project that was copied to the temporary folder, with its picture. */
  saveOpen = (about: OpenProjectAbout, path: string, cover: string): Promise<OpenProjectInfo> => {
    const { name, fileId, extId, extInstanceId, tempFileId, power } = about
    return this.ask('saveTempLmrFromPath', name, path, fileId, cover, extId, extInstanceId, tempFileId, power)
  }

  async saveOpenParts(about: OpenProjectAbout, parts: string[], cover: FileBody): Promise<OpenProjectInfo> {
    const { path, coverPath } = await this.stage(parts, cover)
    return this.saveOpen(about, path, coverPath)
  }

  async autoSave2Tmp(parts: string[], a?: unknown, b?: unknown): Promise<unknown> {
    const path = await this.writeParts(parts, `${this.files.stamp()}tmp_lmrFile.lmr`)
    return this.files.request('autoSave2Tmp', [path, a, b], 5000)
  }

  // Pictures of the pages of an open project

  savePagePicture = (tempFileId: string, pageId: string, dataUrl: string) =>
    this.ask('saveMultiCanvasShotImg', tempFileId, pageId, dataUrl)
  findPagePicture = (tempFileId: string, pageId: string) =>
    this.ask<string>('getMultiCanvasShotImgPath', tempFileId, pageId)
  removePagePicture = (tempFileId: string, pageId: string) => this.ask('deleteMultiCanvasShotImg', tempFileId, pageId)

  // The cloud

  upload = ({ storage, domain, token, uid }: CloudSpace, fileId: string, onProgress?: Progress) =>
    this.files.jobs.start('uploadLmr', onProgress, () => this.ask('uploadLmr', storage, domain, fileId, token, uid))

  /** Sends a project from the user's own folders. */
  uploadFrom = ({ storage, domain, token, uid }: CloudSpace, path: string, onProgress?: Progress) =>
    this.files.jobs.start('uploadLmrFromSystem', onProgress, () =>
      this.ask('uploadLmrFromSystem', storage, domain, path, token, uid),
    )

  /** Keeps a copy of a cloud project among the project files. */
  download = (
    { cover, url, name, deviceExtID }: { cover: string; url: string; name: string; deviceExtID: string },
    onProgress?: Progress,
  ) => this.files.jobs.start('downloadLmr', onProgress, () => this.ask('downloadLmr', cover, url, name, deviceExtID))

  /** Fetches a cloud project to be opened. Answers the path of the copy. */
  fetchCopy = (url: string, onProgress?: Progress) =>
    this.files.jobs.start<string>('openCloudLmr', onProgress, () => this.ask('openCloudLmr', url))

  /** Path of the copy of a cloud project, also before there is one. */
  copyPath = (url: string) => this.ask<string>('getLmrCloudFilePath', url)

  cancelUpload = () => Promise.all([this.ask('cancelUploadLmr'), this.ask('cancelUploadLmrFromSystem')])
  cancelDownload = () => this.ask('cancelDownloadLmr')

  // Writing in parts: the text of a big project is never held in one piece

  private async stage(parts: string[], cover: FileBody): Promise<{ path: string; coverPath: string }> {
    const stamp = this.files.stamp()
    const coverPath = await this.writeParts([cover], `${stamp}_shotTmpFile.png`)
    try {
      return { path: await this.writeParts(parts, `${stamp}_lmrTmpFile.lmr`), coverPath }
    } catch (error) {
      this.removeUnused(coverPath)
      throw error
    }
  }

  /** What was written for a save that failed goes, or it would fill the last room on a full disk. */
  private removeUnused(path: string): void {
    // The broker has written down a failure of this, too.
    this.files.delete(path).catch(() => undefined)
  }

  /** A part that the host did not confirm ends the save: the file would have a hole. */
  private async writeParts(parts: readonly FileBody[], name: string): Promise<string> {
    let path = ''
    try {
      for (const [i, part] of parts.entries()) {
        const { result, filePath } = await saveFileWithFetch('temporary', name, part, i > 0)
        if (!result) throw new Error('save file fail')
        path = filePath
      }
    } catch (error) {
      if (path) this.removeUnused(path)
      throw error
    }
    return path
  }
}

export const projectFiles = new ProjectFiles(fileHelper)
