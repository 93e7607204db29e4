const PREFIX = '/modules/'

/**
 * A module's address holds its time, and so do the addresses of all that it imports from beside it: after an update
 * none of them comes from the browser's memory.
 */
export const moduleAddress = (path: string, time: number) =>
  PREFIX + Math.round(time).toString(36) + path.split('/').map(encodeURIComponent).join('/')

/** The file's path, or null when the address names no module. */
export const modulePath = (address: string) =>
  address.startsWith(PREFIX) ? address.slice(address.indexOf('/', PREFIX.length)) : null
