import { ACCESSORY_FIRMWARE_ID, ACCESSORY_FIRMWARE_NAMES } from '@/common/accessory-boards'
import { compareVersion, compareVersionPadded, parseVersion } from '@/common/versions'
import type { Answer } from '../machine/link'
import { nameOf, type Machine } from '../machine/machine'
import type { FirmwareVersion } from './rules'

export interface FirmwareFile {
  readonly url: string
  readonly md5: string
  readonly name: string
  /** Bytes. */
  readonly fileSize: number
}

/** Newer firmware for a machine, or for something that belongs to it. */
export interface FirmwarePackage {
  /** The package's id in the maker's cloud. */
  readonly id: string
  readonly title: string
  readonly version: string
  /** Release notes by language. */
  readonly notes: Readonly<Record<string, string | undefined>>
  readonly isForced: boolean
  isChecked: boolean
  readonly files: readonly FirmwareFile[]
  /** Further fields from the cloud: versions of its parts, say. */
  readonly extra: Readonly<Record<string, unknown>>
}

const FORCE = 1
/** The packages that come last, in this order. */
const LAST: readonly string[] = [
  ACCESSORY_FIRMWARE_ID.DuctFan,
  ACCESSORY_FIRMWARE_ID.BigPurifier,
  ACCESSORY_FIRMWARE_ID.Dongle,
]

/** A version as the cloud expects it. */
export const contentVersion = (version?: string): string | undefined => parseVersion(version)?.join('.')

const isAtLeast = (version: string | undefined, wanted: string): boolean =>
  !!version && compareVersion(contentVersion(version), contentVersion(wanted)) >= 0

export const sizeOf = (packages: readonly FirmwarePackage[]): number =>
  packages.flatMap(({ files }) => files).reduce((sum, { fileSize = 0 }) => sum + fileSize, 0)

/** The machine's own packages; all others are those of its accessories. */
export const ownPackages = ({ firmwareContentId, firmware }: Machine['model']): readonly string[] =>
  firmware?.own ?? (firmwareContentId ? [firmwareContentId] : [])

/** The version that the user is shown: machines of several boards have one for each. */
export function versionText({ model, info }: Machine): string {
  const own = ownPackages(model)
  const boards = own.length > 1 ? (info.packages ?? []).filter(({ contentId }) => own.includes(contentId)) : []
  return boards.map((each) => each.contentVersion).join(', ') || info.version
}

/** What of the cloud's answer the machine can take, and whether it needs a newer application. */
export function readPackages(machine: Machine, answers: readonly Answer[], appVersion: string) {
  const { model, driver } = machine
  const own = ownPackages(model)
  const isOwn = ({ id }: { id: string }) => !model.firmware?.isSplit || own.includes(id)
  const takesAccessories = !!driver?.install || !!driver?.firmware?.updateAccessoryFirmware
  const found = answers
    // What names no version could never be seen to arrive.
    .filter((answer) => answer?.version && answer.contents?.length && (isOwn(answer) || takesAccessories))
    .sort((a, b) => LAST.indexOf(a.id) - LAST.indexOf(b.id))

  // The user isn't asked to choose: without a word from the maker all are taken.
  const isForced = ({ advice }: { advice: unknown }) => [advice].flat().includes(FORCE)
  const takesAll = !found.some(isForced)
  const takesOwn = found.some((each) => isOwn(each) && isForced(each))
  let appVersionLow = false
  const packages = found.map((answer): FirmwarePackage => {
    const { id, version, description, contents } = answer
    const { minMobileAppVersion: needed, ...extra } = answer.extra ?? {}
    // Beside others a bare number is no version of the application.
    if (needed && (!model.firmware?.isSplit || /^.+\./.test(String(needed))))
      appVersionLow ||= compareVersionPadded(appVersion, String(needed)) < 0
    return {
      id,
      version,
      extra,
      notes: description ?? {},
      isForced: isForced(answer),
      title: ACCESSORY_FIRMWARE_NAMES[id] ?? (isOwn(answer) ? nameOf(machine) : id),
      // The machine's own boards only work together.
      isChecked: takesAll || isForced(answer) || (takesOwn && isOwn(answer)),
      files: model.firmware?.isSplit ? contents.slice(0, 1) : contents,
    }
  })
  return { packages, appVersionLow }
}

/** The packages of these whose version the machine does not have. */
export function findMissingPackages(
  packages: readonly FirmwarePackage[],
  versions: string | readonly FirmwareVersion[],
): FirmwarePackage[] {
  return packages.filter(({ id, version, extra }) => {
    if (typeof versions === 'string') return !isAtLeast(versions, version)
    const found = versions.find(({ contentId }) => contentId === id)
    const fits = Object.entries(found?.parts ?? {}).every(([part, its]) => extra[part] === its)
    return !fits || !isAtLeast(found?.contentVersion, version)
  })
}
