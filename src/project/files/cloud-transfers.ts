import { reactive } from 'vue'
import { sensorsTrack } from '@/app/analytics/sensors-track'
import { getApiBaseUrl, getDomain } from '@/app/cloud/domains'
import { fetchCloudFileInfo, type CloudFile } from '@/app/cloud/endpoints'
import { getStoredUToken } from '@/app/cloud/token'
import { fileHelper } from '@/app/files/file-helper'
import type { Progress } from '@/app/files/long-jobs'
import { projectFiles, type CloudSpace } from '@/app/files/project-files'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'

/** Number of projects that the cloud holds for a user whose answer names no other. */
export const DEFAULT_LIMIT = 10
/** A file from the user's own folders has no id. */
const PICKED = '-1'

interface Transfer {
  /** The id of the project here, or of the file in the cloud. */
  id: string
  /** The part that is done, from 0 to 1. */
  progress: number
  isCancelled?: boolean
}

type Way = 'upload' | 'download'

interface Texts {
  running: string
  done?: string
  cancelled?: string
  failed: string
}

const UPLOAD: Texts = {
  running: 'mobile.projects.project_uploading',
  done: 'mobile.projects.project_upload_success',
  cancelled: 'mobile.projects.project_upload_cancle',
  failed: 'mobile.projects.project_upload_fail',
}
const DOWNLOAD: Texts = {
  running: 'mobile.projects.cloud_project_downloading',
  done: 'ipad.cloud_file.file_download_succeeded',
  failed: 'ipad.cloud_file.file_download_failed',
}
const OPENING: Texts = { running: 'mobile.projects.project_opening', failed: 'ipad.common.failed_to_open_file' }

/** Told to who begins a transfer while the same file, or another, is under way. */
const BUSY: Readonly<Record<Way, { same: string; other: string }>> = {
  upload: { same: 'ipad.cloud_file.upload_this', other: 'ipad.cloud_file.upload_other' },
  download: { same: 'ipad.cloud_file.download_this', other: 'ipad.cloud_file.download_other' },
}

const showTransferToast = (msg: string, icon: string) =>
  services.modal.showToast({ msg, icon, uniqueId: 'cloudTransfer' })

export function tellSpaceIsFull(): void {
  services.modal.showTipModal({
    title: 'ipad.cloud_file.upload_limit_title',
    content: 'ipad.cloud_file.upload_limit',
    hasCancel: false,
    hasClose: false,
    confirmTxt: 'common.dialog.confirm_title',
  })
}

/**
 * Moves projects between this device and the user's cloud space: one each way at a time, on whichever page the user is.
 */
export class CloudTransfers {
  /** Transfers that are under way. */
  readonly running: Partial<Record<Way, Transfer>> = reactive({})
  private isOpening = false

  isUploading = (fileId: string): boolean => this.running.upload?.id === fileId
  /** Whether a file is being uploaded that the user has picked from his own folders. */
  get isUploadingPicked(): boolean {
    return this.isUploading(PICKED)
  }

  /** Answers whether the project lies in the cloud now; what keeps it from there has been told. */
  uploadProject = (fileId: string, size: number): Promise<boolean> =>
    this.upload(fileId, size, (space, onProgress) => projectFiles.upload(space, fileId, onProgress))

  uploadFile = (path: string): Promise<boolean> =>
    this.upload(PICKED, 0, (space, onProgress) => projectFiles.uploadFrom(space, path, onProgress))

  private async upload(
    id: string,
    size: number,
    send: (space: CloudSpace, onProgress: Progress) => Promise<unknown>,
  ): Promise<boolean> {
    const { userCenterManager } = services
    if (!userCenterManager.uToken.value) {
      userCenterManager.login()
      return false
    }
    const track = (result: object) => sensorsTrack('uploadCloud', { size, ...result })
    try {
      const isDone = await this.run('upload', id, UPLOAD, async (onProgress) => {
        const { data } = await fetchCloudFileInfo(1, 1)
        if ((data?.pagination?.total ?? 0) >= (data?.limit ?? DEFAULT_LIMIT)) throw new SpaceIsFull('upload_limit')
        if (!userCenterManager.userInfo.value) await userCenterManager.requestUserInfo()
        const { uid } = userCenterManager.userInfo.value ?? {}
        const { url: domain } = getDomain().domain
        // The host knows nothing of it yet.
        if (this.running.upload?.isCancelled) throw new Error('cancelled')
        await send({ storage: getApiBaseUrl(), domain, token: getStoredUToken(), uid }, onProgress)
        return true
      })
      if (isDone) track({ result: 'success' })
      return !!isDone
    } catch (error) {
      track({ result: 'fail', type: (error as Error).message })
      return false
    }
  }

  /** Keeps a copy among the projects of this device. */
  async download(file: CloudFile): Promise<boolean> {
    sensorsTrack('downloadCloud', { size: file.fileSize })
    const answer = await this.run('download', String(file.id), DOWNLOAD, (onProgress) =>
      projectFiles.download(file, onProgress),
    ).catch(() => undefined)
    return !!answer
  }

  /** The path of a copy that can be opened. One that was fetched before needs no network. */
  async open({ id, url }: Pick<CloudFile, 'id' | 'url'>): Promise<string | undefined> {
    const path = await projectFiles.copyPath(url).catch(() => '')
    if (path && (await fileHelper.exists(path))) return path
    this.isOpening = true
    try {
      return await this.run('download', String(id), OPENING, (onProgress) => projectFiles.fetchCopy(url, onProgress))
    } catch {
      return undefined
    } finally {
      this.isOpening = false
    }
  }

  /** Runs a transfer and tells the user how it ends. Answers nothing when it was not begun. */
  private async run<T>(
    way: Way,
    id: string,
    texts: Texts,
    work: (onProgress: Progress) => Promise<T>,
  ): Promise<T | undefined> {
    const { running } = this
    if (!navigator.onLine) return void showTransferToast('ipad.home.recommended.bad_network', 'error')
    if (running[way]) {
      const { same, other } = BUSY[way]
      const isSame = running[way].id === id && id !== PICKED
      return void showTransferToast(isSame ? same : other, 'info')
    }
    running[way] = { id, progress: 0 }
    const cancel = () => this.cancel(way)
    const look = { icon: 'loading', duration: 0, closeable: true, closeCb: cancel } as const
    const toast = services.modal.showToast({ ...look, msg: texts.running })
    try {
      const result = await work((progress) => {
        if (running[way] && progress >= 0) running[way].progress = progress
      })
      if (texts.done) showTransferToast(texts.done, 'success')
      return result
    } catch (error) {
      appLogger.error(way, id, String(error))
      if (error instanceof SpaceIsFull) tellSpaceIsFull()
      else if (!running[way].isCancelled) showTransferToast(texts.failed, 'error')
      else if (texts.cancelled) showTransferToast(texts.cancelled, 'warning')
      throw error
    } finally {
      toast.close()
      delete running[way]
    }
  }

  private cancel(way: Way): void {
    const transfer = this.running[way]
    if (!transfer) return
    transfer.isCancelled = true
    const stopped = way === 'download' ? projectFiles.cancelDownload() : projectFiles.cancelUpload()
    stopped.catch((error) => appLogger.warn('a transfer was not cancelled', error))
  }

  cancelOpening = (): void => {
    if (this.isOpening) this.cancel('download')
  }

  cancelAll = (): void => {
    this.cancel('upload')
    this.cancel('download')
  }
}

class SpaceIsFull extends Error {}
