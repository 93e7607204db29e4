import type { Request } from '../machine/link'
import type { FirmwareFile, FirmwarePackage } from './packages'

/** Installed version of a package, by its name in the maker's cloud. */
export interface FirmwareVersion {
  readonly contentId: string
  readonly contentVersion: string
  /** Versions of its parts, by their names: each must be the one that belongs to the package. */
  readonly parts?: Readonly<Record<string, string>>
}

/** Differences of a model from the common way of installing firmware. */
export interface FirmwareRules {
  /** The machine and its accessories have packages of their own; else one package is all there is. */
  readonly isSplit?: boolean
  /** The machine's own packages, when its boards have one each; they are installed together. */
  readonly own?: readonly string[]
  /** Milliseconds until a machine with new firmware is asked for its version, and how often it is asked. */
  readonly settling?: { readonly delay: number; readonly tries: number; readonly pause: number }
}

/**
 * Requests by which machines take firmware, each only where a machine has it. False is a refusal. A driver hands over
 * its calls as they are.
 */
export interface FirmwareCalls {
  /** Opens the door to it. */
  updateFirmwareHandshake?(): Promise<unknown>
  /** Takes a file. */
  updateFirmware?(request: Request): Promise<unknown>
  /** Installs what was sent. */
  updateFirmwareBurn?(): Promise<unknown>
  /** The same for accessories: takes the file, passes it on to the board that is named, and tells how far it is. */
  uploadAccessoryFirmware?(request: Request): Promise<unknown>
  updateAccessoryFirmware?(request: Request): Promise<unknown>
  updateFirmWareProgress?(): Promise<unknown>
}

/** A package whose files lie in the data folder. */
export interface FirmwareDownload extends FirmwarePackage {
  readonly files: readonly (FirmwareFile & { readonly path: string })[]
}
