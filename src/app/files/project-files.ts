import { DFService } from '../bridge/service'
import { saveFileWithFetch, type FileBody } from './file-server'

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

export interface OpenProjectInfo extends ProjectFileInfo {
  tempFileId: string
  extInstanceId: string
  power: unknown
}

/** Projects on disk. Their text comes in parts, so that a big one is never held in one piece. */
export abstract class ProjectFiles extends DFService {
  private lastStamp = 0

  protected ask<T = any>(method: string, ...params: unknown[]): Promise<T> {
    return this.request<T>(method, params)
  }

  /** The time in milliseconds, never the same twice. */
  protected stamp(): string {
    this.lastStamp = Math.max(Date.now(), this.lastStamp + 1)
    return String(this.lastStamp)
  }

  async saveLMR(
    name: string,
    parts: string | string[],
    fileId: string,
    shotImage: FileBody,
    extId: string,
    tempFileId = '',
  ): Promise<{ fileId: string }> {
    const [project, shot] = await this.stage(parts, shotImage)
    return this.ask('saveLmrFromPath', name, project, fileId, shot, extId, tempFileId)
  }

  async saveTempLMR(
    name: string,
    parts: string | string[],
    fileId: string,
    shotImage: FileBody,
    extId: string,
    extInstanceId: string,
    tempFileId: string,
    power: unknown,
  ): Promise<OpenProjectInfo> {
    const [project, shot] = await this.stage(parts, shotImage)
    const about = [name, project, String(fileId), shot, extId, extInstanceId, String(tempFileId), power]
    return this.ask('saveTempLmrFromPath', ...about)
  }

  async autoSave2Tmp(parts: string | string[], a?: unknown, b?: unknown): Promise<unknown> {
    const path = await this.writeParts(parts, `${this.stamp()}tmp_lmrFile.lmr`)
    return this.request('autoSave2Tmp', [path, a, b], 5000)
  }

  saveLmrFromPath = (
    name: string,
    path: string,
    fileId: string,
    shotPath: string,
    extId: string,
    tempFileId?: string,
  ) => this.ask<{ fileId: string }>('saveLmrFromPath', name, path, fileId, shotPath, extId, tempFileId)

  saveTempLmrFromPath = (
    name: string,
    path: string,
    fileId: string,
    shotPath: string,
    extId: string,
    extInstanceId: string,
    tempFileId: string,
    power: unknown,
  ) =>
    this.ask<OpenProjectInfo>(
      'saveTempLmrFromPath',
      name,
      path,
      fileId,
      shotPath,
      extId,
      extInstanceId,
      tempFileId,
      power,
    )

  getLmrFileInfo = (fileId: string) => this.ask<ProjectFileInfo | null>('getLmrFileInfo', fileId)
  getAllLmrFile = () => this.ask<ProjectFileInfo[]>('getAllLmrFile')
  renameLMR = (fileId: string, name: string) => this.ask('renameLMR', fileId, name)
  deleteLMR = (fileId: string) => this.ask('deleteLMR', fileId)
  copyLMR = (fileId: string) => this.ask('copyLMR', fileId)

  getAllTempLmrFile = () => this.ask<OpenProjectInfo[]>('getAllTempLmrFile')
  updateTempLmrInfo = (
    tempFileId: string,
    fileId: string,
    name: string,
    extId: string,
    extInstanceId: string,
    power: unknown,
  ) => this.ask('updateTempLmrInfo', tempFileId, fileId, name, extId, extInstanceId, power)
  deleteTempLMR = (tempFileId: string) => this.ask('deleteTempLMR', tempFileId)
  deleteAllTempLmrFile = () => this.ask('deleteAllTempLmrFile')

  copyFileToTemporaryPath = (path: string) => this.ask<string>('copyFileToTemporaryPath', path)
  saveMultiCanvasShotImg = (tempFileId: string, page: string, dataUrl: string) =>
    this.ask('saveMultiCanvasShotImg', tempFileId, page, dataUrl)
  getMultiCanvasShotImgPath = (tempFileId: string, page: string) =>
    this.ask<string>('getMultiCanvasShotImgPath', tempFileId, page)
  deleteMultiCanvasShotImg = (tempFileId: string, page: string) =>
    this.ask('deleteMultiCanvasShotImg', tempFileId, page)

  private async stage(parts: string | string[], shotImage: FileBody): Promise<[string, string]> {
    const stamp = this.stamp()
    const shot = await this.writeParts(shotImage as string, `${stamp}_shotTmpFile.png`)
    return [await this.writeParts(parts, `${stamp}_lmrTmpFile.lmr`), shot]
  }

  /**
   * A part that the host did not confirm ends the save: the file would have a hole. What was written goes, or it would
   * fill the last room on a full disk.
   */
  private async writeParts(parts: string | string[], name: string): Promise<string> {
    let path = ''
    try {
      for (const [i, part] of [parts].flat().entries()) {
        const { result, filePath } = await saveFileWithFetch('temporary', name, part, i > 0)
        if (!result) throw new Error('save file fail')
        path = filePath
      }
    } catch (error) {
      if (path) this.tell('delete', [path])
      throw error
    }
    return path
  }
}
