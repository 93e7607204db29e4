import { fileServerAddress, readFile } from '../files/file-server'

const LOCAL_FILE = /^lmrfetch:\/\/lmrfile(?:\/?localhost\/)?/

/** Without a native host the local file scheme has no one behind it: the file server takes its place. */
export function installRemoteFetch(): void {
  const original = globalThis.fetch.bind(globalThis)
  globalThis.fetch = (resource, options) => {
    const address = String(resource instanceof Request ? resource.url : resource)
    if (LOCAL_FILE.test(address)) return readFile(address.replace(LOCAL_FILE, ''))
    return original(address.replace('http://localhost:12332', fileServerAddress()), options)
  }
}
