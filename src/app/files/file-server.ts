import { HOST_ENDED } from '@/common/host-failures'
import { hostGlobals } from '../bridge/platform'

const REQUEST: RequestInit = {
  method: 'POST',
  headers: {
    'Content-Type': 'application/octet-stream',
    Expires: '0',
    'Cache-Control': 'no-cache',
    Pragma: 'no-cache',
  },
  // Behind the debug bridge files have a port of their own, which asks for the page's cookie too.
  credentials: 'include',
}

export type FileBody = string | Blob | ArrayBuffer | Uint8Array<ArrayBuffer>

export interface SavedFile {
  result: boolean
  filePath: string
}

/** Address at which the host serves files: empty for the page's own, else one behind the debug bridge. */
export const fileServerAddress = (): string => (hostGlobals.serverIp ? `http://${hostGlobals.serverIp}:12332` : '')

/** "temporary" paths lie in the host's temporary folder, "fullpath" ones are absolute. */
export async function saveFileWithFetch(
  type: 'temporary' | 'fullpath',
  path: string,
  data: FileBody,
  append = false,
  host = fileServerAddress(),
): Promise<SavedFile> {
  const query = `type=${type}&path=${encodePath(path)}&isAppend=${append}`
  // Browsers send a photo's pixels about three times as fast from a blob.
  const body = new Blob([data])
  const response = await fetch(`${host}/savefile?${query}`, { ...REQUEST, body }).catch((cause) => {
    throw new Error(HOST_ENDED, { cause })
  })
  if (response.ok) return response.json()
  const { message = '' } = await response.json().catch(() => ({}))
  throw new Error(`save file fail: ${response.status} ${message}`)
}

export async function readFile(path: string): Promise<Response> {
  const address = `${fileServerAddress()}/readFile?filePath=${encodePath(path)}`
  // The page's `fetch` rejects what is missing.
  const response = await fetch(address, REQUEST).catch(() => undefined)
  if (!response?.ok) throw new Error(`read file error. path: ${path}`)
  return response
}

/** Lists a folder while its callers stand still: they cannot wait. */
export function readdirSync(folder: string): string[] {
  const request = new XMLHttpRequest()
  request.open('GET', `${fileServerAddress()}/readdir?path=${encodePath(folder)}`, false)
  request.withCredentials = true
  request.send()
  return request.status === 200 ? JSON.parse(request.responseText) : []
}

/** Names may hold "&", "#" or "%". */
export const encodePath = (path: string): string => path.split('/').map(encodeURIComponent).join('/')
