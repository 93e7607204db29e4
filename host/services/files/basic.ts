/*
 * Answers the page's plain file requests: copy, rename, delete, empty, describe and hash. Paths
 * pass through `resolvePath` first, with 'write' wherever something is changed, and several method
 * names share one function. Methods that change something answer true, and failures reach the
 * caller as errors.
 */
import { createHash } from 'node:crypto'
import { createReadStream, existsSync, readdirSync, rmSync } from 'node:fs'
import { copyFile, cp, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { HostContext, HostMethod } from '../../bridge/service'
import { renameOver, replaceWith } from '../../files/replace-file'

/** Copies a file or a whole folder; a copy that fails leaves the old target. */
async function copyPath(from: string, to: string) {
  // A folder is merged into an existing one, while a single file is written to a part first.
  if ((await stat(from)).isDirectory()) await cp(from, to, { recursive: true })
  else await replaceWith(to, (part) => copyFile(from, part))
}

export function basicFileMethods({ folders, pagePath, resolvePath }: HostContext): Record<string, HostMethod> {
  const writable = (path: string) => resolvePath(path, 'write')

  const copy = async (from: string, to: string) => {
    await copyPath(resolvePath(from), writable(to))
    return true
  }

  async function remove(path: string) {
    const target = writable(path)
    // Compared after resolving, so another spelling of the root is caught as well.
    if (target === folders.root) throw new Error('The data folder itself stays')
    // With `force`, a path that does not exist counts as deleted.
    await rm(target, { recursive: true, force: true })
    return true
  }

  /** Callers do not wait before they write new files into the folder: what was there goes at once, nothing later. */
  function empty(folder: string) {
    const target = writable(folder)
    if (target === folders.root) throw new Error('The data folder itself stays')
    // A missing folder counts as empty and is not created.
    if (!existsSync(target)) return true
    for (const name of readdirSync(target)) rmSync(join(target, name), { recursive: true, force: true })
    return true
  }

  async function describe(path: string) {
    const found = await stat(resolvePath(path))
    const { mtimeMs, birthtimeMs, size } = found
    return { isFile: found.isFile(), isDirectory: found.isDirectory(), mtimeMs, birthtimeMs, size }
  }

  return {
    getAPPHomePath: () => pagePath(folders.root),
    exists: (path: string) => existsSync(resolvePath(path)),
    copy,
    copyFile: copy,
    async rename(from: string, to: string) {
      await renameOver(writable(from), writable(to))
      return true
    },
    delete: remove,
    unlink: remove,
    removeSync: remove,
    // For 'temporary' the folder is taken below the temp folder; with any other type it is used as
    // given.
    deleteDictory: (type: string, folder: string) => empty(type === 'temporary' ? `${folders.temp}/${folder}` : folder),
    emptyAppDirSync: empty,
    emptyDirSync: empty,
    stat: describe,
    statFile: describe,
    getFileSize: async (path: string) => (await describe(path)).size,
    async calculateMd5(path: string) {
      // The content streams through the hash, so a large file need not fit into memory.
      const hash = createHash('md5')
      await pipeline(createReadStream(resolvePath(path)), hash)
      return hash.digest('hex')
    },
  }
}
