import { shallowReactive } from 'vue'
import { compareVersion, compareVersionPadded, parseVersion } from '@/common/versions'
import { sleep } from '@/common/timing'
import type { Machine } from '../machine/machine'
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
  latestVersion: string
  changeLog: Record<string, string>
  /** No job begins before it is installed. */
  forceUpdate: boolean
  /** It needs a newer application. */
  appVersionLow: boolean
  files: FirmwareFile[]
  totalSize: number
}

type Progress = (share: number) => void

const offers = new WeakMap<Machine, FirmwareOffer>()

/** What the last check found. */
export const firmwareOffer = (machine: Machine): FirmwareOffer | undefined => offers.get(machine)

/** Offers what it finds when the user asked for it, or has not put it off lately. Answers whether there is something. */
export async function checkFirmware(machine: Machine, isManual = false): Promise<boolean> {
  const { confirmFirmwareRemindLaterTime: remindedAt = 0 } = machine.info
  const offer = await findFirmware(machine)
  if (offer) offers.set(machine, offer)
  else offers.delete(machine)
  if (!offer) return false
  if (isManual || Date.now() - remindedAt > REMIND_AFTER) messageServices.offerFirmware?.(machine)
  return true
}

async function findFirmware({ model, info, host }: Machine): Promise<FirmwareOffer | undefined> {
  const mock = (key: string) => localStorage.getItem(key) || undefined
  const offer = await host.request({
    url: LATEST,
    method: 'post',
    data: {
      ...{ domain: 'lmr', region: 'en', contentId: model.firmwareContentId },
      deviceId: mock('mockUpdateDeviceId') ?? info.snCode,
      contentVersion: parseVersion(mock('mockFirmwareVersion') ?? info.version)?.join('.'),
    },
  })
  const { version = '', description = {}, extra = {}, contents = [] } = offer ?? {}
  if (!contents.length) return undefined
  const needed: string | undefined = extra.minMobileAppVersion
  const files: FirmwareFile[] = contents
  return shallowReactive({
    ...{ forceUpdate: true, latestVersion: version, changeLog: description, files },
    appVersionLow: !!needed && compareVersionPadded(mock('mockAppVersion') ?? host.version, needed) < 0,
    totalSize: files.reduce((sum, { fileSize = 0 }) => sum + fileSize, 0),
  })
}

/** Answers the paths of the files. */
export async function downloadFirmware(
  { host }: Machine,
  offer: FirmwareOffer,
  onProgress: Progress,
): Promise<string[]> {
  const paths: string[] = []
  let before = 0
  for (const { url, md5, fileSize = 0 } of offer.files) {
    const path = await host.files.downloadFile(url, {
      pathToSave: host.files.getPath(`temporary/firmware-${before}.bin`),
      // A failure is reported as negative progress before it rejects.
      onProgress: (share: number) => share >= 0 && onProgress((before + share * fileSize) / offer.totalSize),
    })
    const digest = await host.files.calculateMd5(path)
    if (digest.toLowerCase() !== md5.toLowerCase()) throw new Error('firmware download md5 not match')
    paths.push(path)
    before += fileSize
  }
  return paths
}

export async function installFirmware(
  { driver }: Machine,
  { files, totalSize }: FirmwareOffer,
  paths: readonly string[],
  onProgress: Progress,
): Promise<void> {
  let before = 0
  for (const [index, path] of paths.entries()) {
    const isAccepted = await driver?.install?.({ path, size: totalSize }, (sent) =>
      onProgress((before + sent) / totalSize),
    )
    if (!isAccepted) throw new Error('the machine refused the firmware')
    before += files[index]?.fileSize ?? 0
  }
}

const QUESTIONS = 100
const PAUSE = 2000

/** Waits until the machine is back with the new version. On its way there it is lost, or still says the old one. */
export async function isFirmwareThere(machine: Machine, { latestVersion }: FirmwareOffer): Promise<boolean> {
  for (let i = 0; i < QUESTIONS; i++) {
    if (!machine.driver) machine.host.reconnect(machine)
    const version = await machine.driver?.readVersion?.().catch(() => '')
    if (version && compareVersion(version, latestVersion) >= 0) return true
    await sleep(PAUSE)
  }
  return false
}
