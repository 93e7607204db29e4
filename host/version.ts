/** The build writes the version in. */
export const version = process.env.LATHMERE_VERSION ?? '0.0.0'
