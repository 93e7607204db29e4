/** How long the host may take, in milliseconds. */
export const SHORT = 5000
/** The user is asked meanwhile. */
export const USER = 3_600_000
