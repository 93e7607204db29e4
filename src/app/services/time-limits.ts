/** Time limit for an answer of the host (ms). */
export const HOST_LIMIT_MS = 5000
/** The user is asked meanwhile. */
export const USER_LIMIT_MS = 3_600_000
