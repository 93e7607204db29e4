import { appLogger } from '@/app/log/app-logger'
import { readAsDataUrl } from '@/common/data-url'
import type { PhotoUpload } from '@/common/photo-upload'
import type { BridgeEvent } from '../bridge/broker'
import { hostGlobals } from '../bridge/platform'
import { DFService } from '../bridge/service'
import { readFile, readdirSync, saveFileWithFetch, type FileBody, type SavedFile } from './file-server'
import { LongJobs, type Progress } from './long-jobs'

export interface FileStat {
  isFile(): boolean
  isDirectory(): boolean
  mtimeMs: number
  birthtimeMs: number
  mtime: Date
  birthtime: Date
  size: number
}

export interface OpenDialogOptions {
  filters?: { name: string; extensions: string[] }[]
  properties?: string[]
  /** 0 camera, 1 picture of the album, 2 file, 3 project, 4 any. */
  type?: number
}

export interface SaveOptions {
  write?: string
  save?: { defaultPath?: string; [option: string]: unknown }
  saveAs?: boolean
}

export interface UploadOptions {
  headCode?: string
  tailCode?: string
  useFormData?: boolean
  contentType?: string
  onProgress?: Progress
  onCancel?: (cancel: () => void) => void
}

/** A longer text, or one of several lines, is a program and no path of one. */
const LONGEST_PATH = 4096

const baseName = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** The application's file system. Paths are relative to the data root or full. */
export class FileHelper extends DFService {
  readonly jobs = new LongJobs()
  private appended: Promise<unknown> = Promise.resolve()
  private lastStamp = 0

  constructor() {
    super('qfile')
  }

  override processEvent({ eventName, data }: BridgeEvent): void {
    this.jobs.take(eventName, data)
  }

  private ask<T = any>(method: string, ...params: unknown[]): Promise<T> {
    return this.request<T>(method, params)
  }

  /** A name that no other file has: the time in milliseconds, never the same twice. */
  stamp(): string {
    this.lastStamp = Math.max(Date.now(), this.lastStamp + 1)
    return String(this.lastStamp)
  }

  /** The data root. */
  get root(): string {
    return hostGlobals.appDataPath || hostGlobals.LinkNative?.getAPPHomePath() || ''
  }

  // Paths

  getAPPHomePath = () => this.request<string>('getAPPHomePath', [], 5000)

  /** The full path of a path relative to the data root. */
  getPath = (path: string): string => (this.root && path.includes(this.root) ? path : `${this.root}/${path}`)

  get homePath(): string {
    return `${this.root}/`
  }

  // Reading. The host knows a full path from a relative one; fonts lie outside the data root.

  readText = async (path: string): Promise<string> => (await readFile(path)).text()
  readBytes = async (path: string, _flag?: unknown) => new Uint8Array(await (await readFile(path)).arrayBuffer())
  readBlob = async (path: string): Promise<Blob> => (await readFile(path)).blob()
  readJSON = async <T = any>(path: string): Promise<T> => (await readFile(path)).json()

  async read(path: string, encoding?: string): Promise<string | Uint8Array> {
    return encoding ? this.readText(path) : this.readBytes(path)
  }

  /** Reads stored parameters and never fails: a missing or damaged file reads as an empty record. */
  async readProcessParam(path: string): Promise<Record<string, any>> {
    try {
      return await this.readJSON(path)
    } catch (error) {
      appLogger.warn('==>readProcessParam error ', error)
      return {}
    }
  }

  /** Hands over one line after the other, however long the file is. */
  async readLineByLine(path: string, onLine: (line: string) => void): Promise<void> {
    const { body } = await readFile(path)
    const reader = body!.pipeThrough(new TextDecoderStream()).getReader()
    let rest = ''
    for (;;) {
      const { value, done } = await reader.read()
      if (done) break
      const lines = (rest + value).split('\n')
      rest = lines.pop()!
      lines.forEach(onLine)
    }
    if (rest) onLine(rest)
  }

  // Writing

  saveFileWithFetch = saveFileWithFetch

  /** Mode "copy": `data` is the path of a file to copy. */
  async writeData(path: string, data: FileBody, mode?: unknown): Promise<SavedFile | void> {
    if (mode === 'copy') return this.copy(data as string, path)
    try {
      return await saveFileWithFetch('fullpath', this.getPath(path), data)
    } catch (error) {
      appLogger.warn('writeData error:', error)
      if (!(data instanceof Blob)) throw error
      return this.saveImageWithFullPath(this.getPath(path), await readAsDataUrl(data))
    }
  }

  async write(path: string, data: FileBody, options?: string | { encoding?: string }): Promise<SavedFile> {
    const encoding = typeof options === 'string' ? options : options?.encoding
    const isBase64 = encoding === 'base64' && typeof data === 'string'
    if (options && !isBase64 && typeof data === 'string') appLogger.warn('unsupport opts:', options)
    const body = isBase64 ? Uint8Array.from(atob(data), (char) => char.charCodeAt(0)) : data
    const isFull = path.startsWith('/') || path.startsWith('localhost/')
    return saveFileWithFetch('fullpath', isFull ? path : `${this.root}/${path}`, body)
  }

  writeJSON = (path: string, value: unknown) => this.write(this.getPath(path), JSON.stringify(value))
  writeProcessParam = (text: string, name: string) => this.ask('writeProcessParam', text, name)
  /** Joins head, program and tail into a file of its own and answers its path. */
  writeWithHeadTail = async (head: string, program: string, tail: string, options?: unknown) =>
    this.ask<string>('writeWithHeadTail', head, await this.asFile(program), tail, options)
  writeGCode = (name: string, text: string, isLast?: boolean) => this.ask('writeGCode', name, text, isLast)
  saveImageWithFullPath = (path: string, dataUrl: string) => this.ask('saveImageWithFullPath', path, dataUrl)
  saveImage = (name: string, dataUrl: string) => this.ask<string>('saveImage', name, dataUrl)
  getImageFullPath = (name: string) => this.ask<string>('getImageFullPath', name)
  saveImageToAlbum = (path: string) => this.ask('saveImageToAlbum', path)

  /** Texts of several calls keep their order. */
  appendFileSync = (path: string, text: string, _flag?: unknown): Promise<unknown> => {
    const done = this.appended.then(() => saveFileWithFetch('fullpath', this.getPath(path), text, true))
    this.appended = done.catch(() => undefined)
    return done
  }

  // Files and folders

  /** Answers the path of the copy. */
  copyFileToTemporaryPath = (path: string) => this.ask<string>('copyFileToTemporaryPath', path)
  exists = (path: string) => this.ask<boolean>('exists', path)
  copy = (from: string, to: string) => this.ask('copy', from, to)
  copyFile = (from: string, to: string) => this.ask('copyFile', from, to)
  rename = (from: string, to: string) => this.ask('rename', from, to)
  delete = (path: string) => this.ask('delete', path)
  removeSync = (path: string) => this.ask('removeSync', path)
  readdirSync = readdirSync
  deleteDictory = (type: string, folder: string) => this.ask('deleteDictory', type, folder)
  emptyAppDirSync = (folder: string, flag?: unknown) => this.ask('emptyAppDirSync', folder, flag)
  emptyDirSync = (folder: string) => this.ask('emptyDirSync', folder)
  getFileSize = (path: string, isFullPath?: boolean) => this.ask<number>('getFileSize', path, isFullPath)
  stat = (path: string) => this.ask<{ mtimeMs: number; size: number }>('stat', path)
  /** Lower-case hexadecimal. */
  calculateMd5 = (path: string) => this.ask<string>('calculateMd5', path)

  unlink = (path: string, callback?: (error?: unknown) => void) =>
    this.ask('unlink', path).then(() => callback?.(), callback ?? Promise.reject.bind(Promise))

  async statFile(path: string): Promise<FileStat | undefined> {
    const full = this.getPath(path)
    if (!(await this.exists(full))) return undefined
    const { isFile, isDirectory, mtimeMs, birthtimeMs, size } = await this.request('statFile', [full], 5000)
    return {
      isFile: () => isFile,
      isDirectory: () => isDirectory,
      mtimeMs,
      birthtimeMs,
      mtime: new Date(mtimeMs),
      birthtime: new Date(birthtimeMs),
      size,
    }
  }

  async copyFileToNewFile(request: {
    oldFile: string
    newFile: string
    isResizeImg?: boolean
    size?: { width: number; height: number }
  }): Promise<void> {
    const { isResizeImg, size } = request
    const from = this.getPath(request.oldFile)
    const to = this.getPath(request.newFile)
    if (!(await this.exists(from))) return appLogger.warn('there is no file to be copied', from)
    await this.copy(from, to)
    if (!isResizeImg || !size || !to.toLowerCase().endsWith('.jpg')) return
    await this.ask('resizeAndSaveImage', from, to, size.width, size.height)
  }

  // Archives

  unzipFile = (archive: string, folder?: string) => this.ask<string>('unzipFile', archive, folder)
  zipDir = (folder: string, archive: string) => this.ask('zipDir', folder, archive)
  zipFiles = (paths: string[], archive: string) => this.ask('zipFiles', paths, archive)
  createTarFile = (names: string[], folder: string, archive: string) =>
    this.ask('createTarFile', names, folder, archive)

  // Dialogs and sharing

  /** The chosen file's path, or nothing. Must be called within a click. */
  openDialog = (options: OpenDialogOptions) => this.ask<string | undefined>('openDialog', options)

  /** Gives the user a copy under the name that the options or the path say. */
  save = (path: string, content: unknown, options: SaveOptions = {}): Promise<unknown> =>
    typeof content === 'string'
      ? this.ask('save', path, content, options)
      : this.saveLargeFile(content as FileBody, path, options.saveAs, options)

  /** The content goes to the host as a file: the bridge would have to write it out as text. */
  saveLargeFile = async (content: FileBody, path: string, _saveAs?: boolean, options: SaveOptions = {}) => {
    const name = baseName(options.save?.defaultPath || path)
    const { filePath } = await saveFileWithFetch('temporary', `/saved/${this.stamp()}/${name}`, content)
    await this.shareFile(filePath)
    return name
  }

  /** The machine's log; `extension` is that of the file. */
  packageAllLog = (name: string, extension: string, data: FileBody, options?: SaveOptions) => {
    const ending = `.${extension.replace(/^\./, '')}`
    return this.saveLargeFile(data, name.endsWith(ending) ? name : name + ending, true, { saveAs: options?.saveAs })
  }

  shareFile = (path: string) => this.ask('shareFile', path)
  shareGCode = async (program: string, name: string, head?: string, tail?: string) =>
    this.ask('shareGCode', await this.asFile(program), name, head, tail)

  // Machines

  readDeviceData = <T = any>(name: string) => this.ask<T | undefined>('readDeviceData', name)
  writeDeviceData = (text: string, name: string) => this.ask('writeDeviceData', text, name)
  configureCorrectGcodeManifest = (about: object) => this.ask('configureCorrectGcodeManifest', about)
  processImages = (request: object) => this.ask('processImages', request)
  cancelUploadGcode = () => this.ask('cancelUploadGcode')

  /** Sends a program with its head and tail as one body; answers what the machine says. */
  uploadGcode(
    url: string,
    headCode: string,
    tailCode: string,
    path: string,
    useFormData: boolean,
    onProgress?: Progress,
    onCancel?: (cancel: () => void) => void,
    contentType?: string,
  ): Promise<any> {
    onCancel?.(() => this.tell('cancelUploadGcode', []))
    return this.jobs.start('uploadGcode', onProgress, () =>
      this.ask('uploadGcode', url, headCode, tailCode, path, useFormData, contentType),
    )
  }

  // Transfers

  downloadFile(
    url: string,
    options: { pathToSave: string; onProgress?: Progress; onCancel?: (cancel: () => void) => void },
  ): Promise<string> {
    const taskId = this.stamp()
    options.onCancel?.(() => this.tell('cancelDownloadFile', [taskId]))
    return this.jobs.startNumbered(taskId, options.onProgress, () =>
      this.request<boolean>('downloadFile', [url, options.pathToSave, taskId], 5000),
    )
  }

  /** Answers where the photo is found. */
  storePhoto(
    about: PhotoUpload,
    { onProgress, signal }: { onProgress?: Progress; signal?: AbortSignal } = {},
  ): Promise<string> {
    const taskId = this.stamp()
    signal?.addEventListener('abort', () => this.tell('cancelStorePhoto', [taskId]), { once: true })
    return this.jobs.startNumbered(taskId, onProgress, () => this.ask('storePhoto', about, taskId))
  }

  uploadLmrPhoto(
    storage: string,
    token: string,
    path: string,
    onProgress?: Progress,
    onCancel?: (cancel: () => void) => void,
  ): Promise<string> {
    onCancel?.(() => this.tell('cancelUploadLmrPhoto', []))
    return this.jobs.start('uploadLmrPhoto', onProgress, () => this.ask('uploadLmrPhoto', storage, token, path))
  }

  private async asFile(program: string): Promise<string> {
    if (program.length < LONGEST_PATH && !program.includes('\n')) return program
    return (await saveFileWithFetch('temporary', '/programs/', program)).filePath
  }
}

export const fileHelper = new FileHelper()
