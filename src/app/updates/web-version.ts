/** Version of the page itself, which an update can make newer than its host; written in by the build. */
export const WEB_VERSION: string = import.meta.env.VITE_WEB_VERSION ?? '0.0.0'
