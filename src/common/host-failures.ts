/** The answer to a request that the host has not lived to see. */
export const HOST_ENDED = 'The host has ended before it answered'

/** The system's word for a full disk, which the host passes on. */
const DISK_FULL = 'ENOSPC'

/** The key of the text for a failure: of its own where the disk was full, as trying again wouldn't help. */
export const failureText = (error: unknown, usual: string): string =>
  String(error).includes(DISK_FULL) ? 'mobile.common.disk_full' : usual

/** The key of the text for something that was not saved. */
export const saveFailure = (error: unknown): string => failureText(error, 'mobile.common.save_fail')

/** The key of the text for a job that was not made. */
export const jobFailure = (error: unknown): string =>
  failureText(error, String(error).includes(HOST_ENDED) ? 'preview.interrupted' : 'preview.no_job')
