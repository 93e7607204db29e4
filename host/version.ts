/** Written in by the build. */
export const version = process.env.LATHMERE_VERSION ?? '0.0.0'
