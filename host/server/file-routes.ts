import { readdir } from 'node:fs/promises'
import type { HostContext } from '../bridge/service'
import { appendToFile, replaceFile } from '../files/replace-file'
import { uniqueStamp } from '../files/unique-name'
import { HttpError, sendJson, type Handler } from './http'
import { decodePart, readQuery } from './query'
import { sendFile } from './send-file'

/** The page's large reads and writes, streamed in both directions. */
export function fileRoutes({ folders, resolvePath, pagePath }: HostContext): Record<string, Handler> {
  function target(type: string, path: string) {
    if (type === 'fullpath') return resolvePath(path, 'write')
    if (type !== 'temporary') throw new HttpError(400, `Unknown type of path: ${type}`)
    const relative = path.endsWith('/') || !path ? path + uniqueStamp() : path
    // Not joined: that would tidy away what leads out of the folder.
    return resolvePath(`${folders.temp}/${relative}`, 'write')
  }

  return {
    async '/savefile'(request, response) {
      if (request.method !== 'POST') throw new HttpError(405, 'Files are saved by POST')
      const { type = '', path = '', isAppend } = readQuery(request.url!)
      const file = target(type, path)
      await (isAppend === 'true' ? appendToFile(file, request) : replaceFile(file, request))
      sendJson(response, { result: true, filePath: pagePath(file) })
    },

    async '/readFile'(request, response) {
      // The only value of this query may hold "&" as it stands.
      const path = decodePart(request.url!.slice(request.url!.indexOf('filePath=') + 'filePath='.length))
      if (!(await sendFile(request, response, resolvePath(path)))) throw new HttpError(404, 'There is no such file')
    },

    async '/readdir'(request, response) {
      const names = await readdir(resolvePath(readQuery(request.url!).path ?? '')).catch(() => [])
      sendJson(response, names)
    },
  }
}
