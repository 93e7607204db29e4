import { fileServerAddress, readFile } from '../files/file-server'

const LOCAL_FILE = /^lmrfetch:\/\/lmrfile(?:\/?localhost\/)?/
const LOCAL_SERVER = 'http://localhost:12332'

/** Sends requests of the local file scheme to the file server: without a native host nobody else answers them. */
export function installRemoteFetch(): void {
  const original = globalThis.fetch
  globalThis.fetch = (resource, options) => {
    if (resource instanceof Request) return original(resource, options)
    const address = String(resource)
    if (LOCAL_FILE.test(address)) return readFile(address.replace(LOCAL_FILE, ''))
    return original(address.replace(LOCAL_SERVER, fileServerAddress()), options)
  }
}
