import { CONNECT_TYPE } from '@/common/enums'
import { sleep } from '@/common/timing'
import { compareVersion, compareVersionPadded, parseVersion } from '@/common/versions'
import type { DeviceExt } from '../core/device-ext'
import { messageServices } from '../messages/message-services'

const LATEST = '/efficacy/v1/package/version/latest'
/** Who was reminded is left alone for so long. */
const REMIND_AFTER = 3 * 24 * 60 * 60 * 1000

interface FirmwareFile {
  url: string
  md5: string
  name: string
  /** Bytes. */
  fileSize: number
}

/** Newer firmware that the cloud offers for a machine. */
export interface FirmwareOffer {
  shouldUpdate: true
  latestVersion: string
  changeLog: Record<string, string>
  /** No job begins before it is installed. */
  forceUpdate: boolean
  /** It needs a newer application. */
  appVersionLow: boolean
  files: FirmwareFile[]
  totalSize: number
}

interface Transfer {
  /** From 0 to 1. */
  onProgress?: (share: number) => void
}

interface VersionWait {
  /** How often the machine is asked, and the milliseconds between. */
  count?: number
  delay?: number
}

/** Finds newer firmware for a machine, fetches it, and installs it. */
export class BaseFirmware {
  /** What the last check found. */
  checkResult: FirmwareOffer | null = null

  constructor(protected readonly ext: DeviceExt) {}

  /** Offers what it finds when the user asked for it, or has not put it off lately. */
  async checkShouldUpdate(isManual = false, delayCheck = false): Promise<FirmwareOffer | null> {
    const { ext } = this
    const isDue = Date.now() - (ext.deviceInfo.confirmFirmwareRemindLaterTime ?? 0) > REMIND_AFTER
    this.checkResult = await this.check()
    if (this.checkResult && (isManual || isDue) && !delayCheck) messageServices.showNewFirmware?.(ext)
    return this.checkResult
  }

  private async check(): Promise<FirmwareOffer | null> {
    const { appContext, config, deviceInfo } = this.ext
    const mock = (key: string) => localStorage.getItem(key) || undefined
    const offer = await appContext.utils.request({
      baseURL: appContext.utils.getDomain().domain.commonApi,
      url: LATEST,
      method: 'post',
      data: {
        ...{ domain: 'lmr', region: 'en', contentId: config.firmwareContentId },
        deviceId: mock('mockUpdateDeviceId') ?? deviceInfo.snCode,
        contentVersion: parseVersion(mock('mockFirmwareVersion') ?? deviceInfo.version)?.join('.'),
      },
    })
    const { version = '', description = {}, extra = {}, contents = [] } = offer ?? {}
    if (!contents.length) return null
    const needed: string | undefined = extra.minMobileAppVersion
    const files: FirmwareFile[] = contents
    return {
      ...{ shouldUpdate: true, forceUpdate: true, latestVersion: version, changeLog: description, files },
      appVersionLow: !!needed && compareVersionPadded(mock('mockAppVersion') ?? appContext.version, needed) < 0,
      totalSize: files.reduce((sum, { fileSize = 0 }) => sum + fileSize, 0),
    }
  }

  /** Answers the paths of the files. `onPassed` is called once nothing stands in the way. */
  async download({ onProgress }: Transfer = {}, onPassed?: () => void): Promise<string[]> {
    onPassed?.()
    const { fileHelper, appDataPath } = this.ext.deviceContext
    const { files = [], totalSize = 1 } = this.checkResult ?? {}
    const paths: string[] = []
    let before = 0
    for (const { url, md5, fileSize = 0 } of files) {
      const path = await fileHelper.downloadFile(url, {
        pathToSave: `${appDataPath}/temporary/firmware-${before}.bin`,
        // A failure is reported as negative progress before it rejects.
        onProgress: (share: number) => share >= 0 && onProgress?.((before + share * fileSize) / totalSize),
      })
      const digest = await fileHelper.calculateMd5(path)
      if (digest.toLowerCase() !== md5.toLowerCase()) throw new Error('firmware download md5 not match')
      paths.push(path)
      before += fileSize
    }
    return paths
  }

  async upload({ files, onProgress }: Transfer & { files: string[] }): Promise<true> {
    const { apis, deviceContext, connectType } = this.ext
    const { totalSize = 1, files: offered = [] } = this.checkResult ?? {}
    let before = 0
    for (const [index, firmwarePath] of files.entries()) {
      const isAccepted = await apis!.updateFirmware({
        // The network takes the bytes, a cable the file.
        data: connectType !== CONNECT_TYPE.SERIAL ? await deviceContext.fileHelper.read2Blob(firmwarePath) : undefined,
        ...{ firmwarePath, totalSize },
        onUploadProgress: ({ loaded }: { loaded: number }) => onProgress?.((before + loaded) / totalSize),
      })
      if (isAccepted === false) throw new Error('the machine refused the firmware')
      before += offered[index]?.fileSize ?? 0
    }
    return true
  }

  /** Waits until the machine is back with the new version. On its way there it says nothing, or still the old one. */
  async checkHasUpdated({ count = 100, delay = 2000 }: VersionWait = {}): Promise<boolean> {
    const { version: ask } = this.ext.apis ?? {}
    // Over a cable the machine itself has said that it is done.
    if (!ask) return true
    for (let i = 0; i < count; i++) {
      const version = await ask().catch(() => '')
      if (version && compareVersion(version, this.checkResult?.latestVersion) >= 0) return true
      await sleep(delay)
    }
    return false
  }
}
