import { checkResourceVersion, type UpdateCheckResult, type VersionFilter } from '../cloud/versions'
import { appLogger } from '../log/app-logger'
import { DeApi } from '../services/de-api'

interface CheckOption {
  /** Content id at the version service. */
  resId: string
  /** Path at which the download is saved. */
  dest: string
  silent?: boolean
}

export interface DownloadOptions {
  useTimestamp?: boolean
  /** Receives a fraction. */
  onProgress?: (progress: number) => void
}

/** Packages hold code, so nobody on the way may change them; this computer itself is no way. */
function isSafeSource(address: string) {
  const { protocol, hostname } = URL.parse(address) ?? {}
  return protocol === 'https:' || (protocol === 'http:' && /^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname ?? ''))
}

function writeTimestamp(date = new Date()) {
  const parts = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
  return [date.getFullYear(), ...parts.map((part) => String(part).padStart(2, '0'))].join('_')
}

/** Finds and fetches newer versions of one content package. */
export class ResourceUpdater {
  checkResult: UpdateCheckResult | null = null
  downloading = false
  downloadCancelable: (() => void) | null = null
  readonly checkOption: Required<CheckOption>

  constructor(option: CheckOption) {
    this.checkOption = { silent: false, ...option }
  }

  get shouldUpdate(): boolean {
    return this.checkResult?.shouldUpdate ?? false
  }

  async check(
    force = false,
    version = '',
    extraFilter: VersionFilter[] = [],
    mockKey = 'mockExtVersion',
  ): Promise<UpdateCheckResult | null> {
    if (!this.checkResult || force)
      this.checkResult = await checkResourceVersion(version, this.checkOption.resId, { mockKey, extraFilter })
    return this.checkResult
  }

  /** Answers the path of the saved file. */
  async download({ useTimestamp = false, onProgress }: DownloadOptions = {}): Promise<string | undefined> {
    const { dest } = this.checkOption
    const address = [this.checkResult?.downloadUrl].flat()[0]
    if (!address) {
      appLogger.error('no address to download from', this.checkOption.resId)
      return
    }
    if (!isSafeSource(address)) throw new Error(`packages are not taken from ${address}`)
    this.downloading = true
    try {
      return await DeApi.fileHelper.downloadFile(address, {
        pathToSave: useTimestamp ? `${dest}/${writeTimestamp()}.ext` : dest,
        // A failure is reported as negative progress before it rejects.
        onProgress: (progress) => progress >= 0 && onProgress?.(progress),
        onCancel: (cancel) => {
          this.downloadCancelable = cancel
        },
      })
    } finally {
      this.downloading = false
    }
  }

  dispose(): void {
    const cancel = this.downloadCancelable
    this.downloadCancelable = null
    if (this.downloading) cancel?.()
  }

  async checkDigest(file: string): Promise<void> {
    const digest = await DeApi.fileHelper.calculateMd5(file)
    const expected = this.checkResult?.md5List[0]
    if (digest !== expected) throw new Error(`检测到服务器返回的MD5${expected}与计算得出的MD5${digest}不一致`)
  }

  /** Answers the folder with the archive's files; the archive itself is gone then, whatever happens. */
  async unpack(archive: string): Promise<string> {
    const files = DeApi.fileHelper
    try {
      await this.checkDigest(archive)
      return await files.unzipFile(archive)
    } finally {
      files.delete(archive).catch((error: unknown) => appLogger.warn('left behind', archive, error))
    }
  }

  async fetchFolder(): Promise<string> {
    const archive = await this.download({ useTimestamp: true })
    if (!archive) throw new Error('nothing was downloaded')
    return this.unpack(archive)
  }
}
