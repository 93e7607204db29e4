/** The answer to a request that the host has not lived to see. */
export const HOST_ENDED = 'The host has ended before it answered'

/** The system's word for a full disk, which the host passes on. */
const DISK_FULL = 'ENOSPC'

export const isHostEnded = (error: unknown): boolean => String(error).includes(HOST_ENDED)

/** The key of the text for something that was not saved. */
export const saveFailure = (error: unknown): string =>
  `mobile.common.${String(error).includes(DISK_FULL) ? 'disk_full' : 'save_fail'}`
