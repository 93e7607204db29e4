import type { MaterialRecord } from './match'

/** The clouds that computers simulate once all began here to number what their users made. */
const SHARED = { first: 900_001, last: 999_999 }

const photosOf = ({ machineParas = [] }: MaterialRecord) =>
  machineParas.flatMap(({ paraMatrix }) => paraMatrix?.frontImg ?? [])

/**
 * Whether a user's material has its number from another computer than the one that is known by it here. It may have
 * been renamed, and many are called alike: the photos of its test cards tell.
 */
export function isOtherMaterial(record: MaterialRecord, known: MaterialRecord): boolean {
  const { id, isCustom } = record
  if (!isCustom || !known.isCustom || id < SHARED.first || id > SHARED.last) return false
  const photos = photosOf(known)
  return !photosOf(record).some((photo) => photos.includes(photo))
}
