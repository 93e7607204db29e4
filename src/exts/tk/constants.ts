/** How the start of a job is found on the material. */
export const LOCATE_MODE = { RED_CROSS: 0, LOW_LIGHT: 1, RED_DOT: 2 } as const

/** Watts of the laser heads that fit the machines; 0 is a head that the machine does not recognise. */
export const LASER_POWER = { ZERO: 0, TWO: 2, FIVE: 5, TEN: 10, TWENTY: 20, FORTY: 40 } as const

/** The head that finds the start with a red dot of its own. */
export const RED_DOT_HEAD = LASER_POWER.TWO
