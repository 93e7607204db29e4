import { ACCESSORY_BOARDS } from '@/common/accessory-boards'
import { newId } from '@/common/ids'
import { createTimeout, orAborted, sleep } from '@/common/timing'
import type { Request, Transfer } from '../machine/link'
import type { Machine } from '../machine/machine'
import { findMissingPackages, ownPackages, sizeOf, type FirmwarePackage } from './packages'
import type { FirmwareCalls, FirmwareDownload } from './rules'

type Progress = (share: number) => void

/** A machine that takes nothing for so long will take nothing more. */
const LONGEST_STALL_MS = 60_000
/** Milliseconds in which an accessory, or the machine, comes to itself after new firmware. */
const REST_AFTER_INSTALL_MS = 20_000
const BEFORE_ACCESSORY = 5000
/** The pause between two questions about how far an accessory is. */
const PROGRESS_PAUSE = 5000
const SETTLING = { delay: 0, tries: 100, pause: 2000 }
const settlingOf = ({ model }: Machine) => model.firmware?.settling ?? SETTLING
/** An accessory that has its old version for so long after the machine is there again will keep it. */
const NEW_VERSION_LIMIT_MS = 60_000

const takeNoRefusal = (answer: unknown): void => {
  if (answer === false) throw new Error('the machine refused the firmware')
}

/** Fetches the packages into a folder of their own. The one who gets them removes it. */
export async function downloadFirmware(
  { app: { files } }: Machine,
  packages: readonly FirmwarePackage[],
  onProgress: Progress,
): Promise<{ downloads: FirmwareDownload[]; remove(): Promise<unknown> }> {
  const folder = files.getPath(`temporary/firmware/${newId()}`)
  const remove = () => files.removeSync(folder)
  const total = sizeOf(packages)
  const downloads: FirmwareDownload[] = []
  let before = 0
  try {
    for (const each of packages) {
      const fetched: { path: string }[] = []
      for (const { url, md5, fileSize = 0 } of each.files) {
        const path = await files.downloadFile(url, {
          pathToSave: `${folder}/${downloads.length}-${fetched.length}.bin`,
          // A failure is reported as negative progress before it rejects.
          onProgress: (share: number) => share >= 0 && onProgress((before + share * fileSize) / total),
        })
        const digest = await files.calculateMd5(path)
        if (digest.toLowerCase() !== md5.toLowerCase()) throw new Error('firmware download md5 not match')
        fetched.push({ path })
        before += fileSize
      }
      downloads.push({ ...each, files: each.files.map((file, index) => ({ ...file, ...fetched[index] })) })
    }
    return { downloads, remove }
  } catch (error) {
    await remove().catch(() => undefined)
    throw error
  }
}

/** Sends bytes, and gives up when no more of them leave. Once all have left the machine may take its time. */
export async function sendFirmware<T>(
  size: number,
  { signal, onProgress }: Transfer,
  send: (about: Required<Pick<Request, 'signal' | 'onUploadProgress'>>) => Promise<T>,
): Promise<T> {
  const stalled = new AbortController()
  const watch = createTimeout(() => stalled.abort(new Error('the machine takes no more firmware')), LONGEST_STALL_MS)
  const either = AbortSignal.any([signal, stalled.signal])
  watch.start()
  const onUploadProgress = ({ loaded }: { loaded: number }) => {
    if (loaded < size) watch.start(true)
    else watch.stop()
    onProgress(Math.min(1, loaded / size))
  }
  try {
    return await orAborted(send({ signal: either, onUploadProgress }), either)
  } finally {
    watch.stop()
  }
}

/** Brings one package after the other to the machine. Answers the accessories' that were not taken. */
export async function installFirmware(
  machine: Machine,
  downloads: readonly FirmwareDownload[],
  { signal, onProgress }: Transfer,
): Promise<FirmwarePackage[]> {
  const total = sizeOf(downloads)
  const refused: FirmwarePackage[] = []
  const own = ownPackages(machine.model)
  let before = 0
  for (const [index, download] of downloads.entries()) {
    const { driver, model } = machine
    if (!driver) throw new Error('the machine is lost')
    const size = sizeOf([download])
    const transfer = { signal, onProgress: (share: number) => onProgress((before + share * size) / total) }
    const isOwn = !model.firmware?.isSplit || own.includes(download.id)
    try {
      if (driver.install) takeNoRefusal(await driver.install(download, transfer))
      else if (isOwn) await sendOwn(machine, driver.firmware, download, transfer)
      else await sendToAccessory(machine, driver.firmware, download, transfer)
    } catch (error) {
      if (isOwn || !machine.driver) throw error
      // The others can do without it.
      machine.app.log.error('firmware', download.id, error)
      refused.push(download)
    }
    before += size
    onProgress(before / total)
    if (index === downloads.length - 1) break
    if (isOwn && !driver.install && (await untilInstalled(machine, [download])).length)
      throw new Error('the machine did not come back with the new version')
    await sleep(REST_AFTER_INSTALL_MS)
    await untilBack(machine)
  }
  return refused
}

/** New firmware ends the connection, sometimes only after it has shown itself. */
async function untilBack(machine: Machine): Promise<void> {
  const { tries, pause } = settlingOf(machine)
  for (let i = 0; i < tries && !machine.driver; i++) {
    if (machine.app.reconnect(machine) === false) throw new LeftAlone()
    await sleep(pause)
  }
}

async function sendOwn(
  { app }: Machine,
  calls: FirmwareCalls | undefined,
  download: FirmwareDownload,
  { signal, onProgress }: Transfer,
): Promise<void> {
  if (!calls?.updateFirmware) throw new Error('the machine takes no firmware')
  const total = sizeOf([download])
  takeNoRefusal(await calls.updateFirmwareHandshake?.())
  let before = 0
  for (const { path, fileSize } of download.files) {
    const data = await app.files.readBlob(path)
    const follow = (share: number) => onProgress((before + share * fileSize) / total)
    takeNoRefusal(
      await sendFirmware(data.size, { signal, onProgress: follow }, (about) =>
        calls.updateFirmware!({ data, ...about }),
      ),
    )
    before += fileSize
  }
  takeNoRefusal(await calls.updateFirmwareBurn?.())
}

/** The machine keeps the file and passes it on to the accessory's board. */
async function sendToAccessory(
  { app }: Machine,
  calls: FirmwareCalls | undefined,
  { id, files: [{ path, name, md5 }] }: FirmwareDownload,
  { signal, onProgress }: Transfer,
): Promise<void> {
  if (!calls?.uploadAccessoryFirmware || !calls.updateAccessoryFirmware)
    throw new Error('the machine takes no firmware for accessories')
  const data = await app.files.readBlob(path)
  const filename = encodeURIComponent(name)
  await sleep(BEFORE_ACCESSORY)
  const sent = { signal, onProgress: () => undefined }
  takeNoRefusal(
    await sendFirmware(data.size, sent, (about) =>
      calls.uploadAccessoryFirmware!({ data, params: { filename, md5 }, ...about }),
    ),
  )
  const board = ACCESSORY_BOARDS.find(({ key }) => key === id)
  let isOver = false
  const passedOn = calls
    .updateAccessoryFirmware({ params: { ...board?.data, filename }, signal })
    .then(takeNoRefusal)
    .finally(() => {
      isOver = true
    })
  // Some machines answer late, or not at all, when the board has its firmware.
  const written = new Promise<void>((resolve) => {
    const follow = async () => {
      while (!isOver) {
        await sleep(PROGRESS_PAUSE)
        const progress = await calls.updateFirmWareProgress?.().catch(() => undefined)
        const { curr_progress: done, total_progress: all } = (progress || {}) as Record<string, unknown>
        const share = Number(done) / Number(all)
        if (isOver || !Number.isFinite(share)) continue
        onProgress(Math.min(1, share))
        if (share >= 1) return resolve()
      }
    }
    void follow()
  })
  await Promise.race([passedOn, written])
}

/** The user has turned to another machine: who comes back to it is told then. */
export class LeftAlone extends Error {}

/**
 * Waits until the machine is back with these packages. On its way there it is lost, or still says the old versions.
 * Answers those that did not come.
 */
export async function untilInstalled(
  machine: Machine,
  packages: readonly FirmwarePackage[],
): Promise<readonly FirmwarePackage[]> {
  const { delay, tries, pause } = settlingOf(machine)
  const own = ownPackages(machine.model)
  let late = packages
  let backSince = 0
  await sleep(delay)
  for (let i = 0; i < tries && late.length; i++) {
    if (!machine.driver && machine.app.reconnect(machine) === false) throw new LeftAlone()
    const versions = await machine.driver?.readVersion?.().catch(() => undefined)
    if (versions) {
      late = findMissingPackages(packages, versions)
      const isBack = machine.model.firmware?.isSplit && !late.some(({ id }) => own.includes(id))
      if (isBack) backSince ||= Date.now()
      if (isBack && Date.now() - backSince > NEW_VERSION_LIMIT_MS) break
    }
    if (late.length) await sleep(pause)
  }
  return late
}
