/** Time limit for an answer of the host (ms). */
export const SHORT = 5000
/** The user is asked meanwhile. */
export const USER = 3_600_000
