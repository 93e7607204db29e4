/*
 * Packs files into zip and tar archives and unpacks zip archives for the page. Packing turns page
 * paths into pairs of entry name and disk path, then hands a writer to `replaceWith`, which
 * supplies the part to write to. Unpacking fills a staging folder and touches the target only
 * after the whole archive has been read and checked. Both directions work piece by piece, so no
 * archive has to fit into memory.
 */
import { closeSync, createReadStream, createWriteStream, mkdirSync, openSync, writeSync } from 'node:fs'
import { cp, mkdir, readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setImmediate as letOthersIn } from 'node:timers/promises'
import { Unzip, UnzipInflate, Zip, ZipDeflate } from 'fflate'
import { pack } from 'tar-stream'
import type { HostContext, HostMethod } from '../../bridge/service'
import { partBeside, renameOver, replaceWith } from '../../files/replace-file'
import { isInside } from '../../paths/path-resolver'

/** Far more than any package holds: a few megabytes could otherwise fill the disk. */
const LIMITS = { bytes: 1024 ** 3, files: 10_000 }
/** A thousand times as much may come out of a piece, and nobody else is served meanwhile. */
const PIECE = 4096
/**
 * Looked at only after a piece is done, so a turn may last this long plus the time of one piece.
 */
const LONGEST_TURN_MS = 10

export function archiveMethods({ pagePath, resolvePath }: HostContext): Record<string, HostMethod> {
  const writable = (path: string) => resolvePath(path, 'write')

  return {
    /** Unpacks into the folder, or into one named like the archive. */
    async unzipFile(archive: string, folder?: string) {
      const source = resolvePath(archive)
      const extension = extname(source)
      // `all.zip` unpacks into `all`. Without an extension the folder would get the archive's own
      // path, hence the suffix.
      const target = folder
        ? writable(folder)
        : writable(extension ? source.slice(0, -extension.length) : source + '_files')
      await unzipArchive(source, target)
      return pagePath(target)
    },
    /** Files in the archive's own folder, or below it, keep their place there. */
    async zipFiles(paths: string[], archive: string) {
      const target = writable(archive)
      const entries = paths.map((path) => {
        const file = resolvePath(path)
        // For the archive `task/job.zip`, `task/ink/b.txt` becomes `ink/b.txt`, while a file from
        // elsewhere keeps only its last name.
        const name = isInside(file, dirname(target)) ? relative(dirname(target), file) : basename(file)
        return { name: name.replaceAll(sep, '/'), path: file }
      })
      await replaceWith(target, (part) => writeZip(entries, part))
      return true
    },
    async zipDir(folder: string, archive: string) {
      const source = resolvePath(folder)
      // The list is complete before the new part exists, so an archive placed inside the folder
      // does not pack its own part.
      const entries = (await filesBelow(source)).map((path) => ({
        name: relative(source, path).replaceAll(sep, '/'),
        path,
      }))
      await replaceWith(writable(archive), (part) => writeZip(entries, part))
      return true
    },
    async createTarFile(names: string[], folder: string, archive: string) {
      // A name may lead through subfolders, but they are dropped in the archive: `ink/b.txt` is
      // stored as `b.txt`.
      const members = names.map((name) => ({ name: basename(name), path: resolvePath(`${folder}/${name}`) }))
      await replaceWith(writable(archive), (part) => writeTar(members, part))
      return true
    },
  }
}

/** Unpacks beside the target first, so that a broken archive changes nothing there. */
export async function unzipArchive(archive: string, target: string, limits = LIMITS) {
  const staging = partBeside(target)
  try {
    await mkdir(staging, { recursive: true })
    await extractArchive(archive, staging, limits)
    // An existing folder is merged: files of the same name are overwritten and others stay.
    // Otherwise the staging folder simply becomes the target.
    if (await stat(target).catch(() => null)) await cp(staging, target, { recursive: true })
    else await renameOver(staging, target)
  } finally {
    // After the rename nothing is left here, which `force` accepts; after a copy or a failure this
    // clears the staging folder.
    await rm(staging, { recursive: true, force: true })
  }
}

/**
 * The callbacks run inside `push`, so whatever they throw ends the reading loop and rejects this
 * call. That is also why they use the synchronous file functions.
 */
async function extractArchive(archive: string, folder: string, limits: typeof LIMITS) {
  const open = new Set<number>()
  const found = { bytes: 0, files: 0 }
  const unzipping = new Unzip((file) => {
    // Backslashes count as separators on every system, and `join` resolves `..` before the check,
    // so `a/../../x` is seen as lying outside.
    const path = join(folder, file.name.replaceAll('\\', '/'))
    if (!isInside(path, folder)) throw new Error(`The archive holds a path that leaves it: ${file.name}`)
    found.files++
    // Entries for folders count too, since they also take room on the disk.
    if (found.files > limits.files) throw new Error('The archive holds too many files')
    if (file.name.endsWith('/')) {
      mkdirSync(path, { recursive: true })
      return
    }
    mkdirSync(dirname(path), { recursive: true })
    const descriptor = openSync(path, 'w')
    open.add(descriptor)
    file.ondata = (error, data, isLast) => {
      if (error) throw error
      found.bytes += data.length
      // Unpacked bytes of all entries are summed, and checked before the write, so the surplus
      // never reaches the disk.
      if (found.bytes > limits.bytes) throw new Error('The archive holds too much')
      writeSync(descriptor, data)
      // Leaving the set here keeps the `finally` below from closing the same descriptor twice.
      if (isLast && open.delete(descriptor)) closeSync(descriptor)
    }
    file.start()
  })
  // fflate reads stored entries by itself; deflated ones need this decoder.
  unzipping.register(UnzipInflate)
  let size = 0
  try {
    for await (const chunk of createReadStream(archive)) {
      size += chunk.length
      for (let start = 0, since = performance.now(); start < chunk.length; start += PIECE) {
        // A chunk of 64 KiB makes 16 pieces, with a chance to yield after each.
        unzipping.push(chunk.subarray(start, start + PIECE))
        if (performance.now() - since < LONGEST_TURN_MS) continue
        await letOthersIn()
        since = performance.now()
      }
    }
    unzipping.push(new Uint8Array(0), true)
    // An empty file yields no entry and so no error by itself. A descriptor still open belongs to
    // an entry whose last piece never came.
    if (!size || open.size) throw new Error('The archive is incomplete')
  } finally {
    for (const descriptor of open) closeSync(descriptor)
  }
}

interface Entry {
  name: string
  path: string
}

async function writeZip(entries: Entry[], target: string) {
  const output = createWriteStream(target)
  // `Zip` hands over its output during `push`, so `chunks` gathers it and the generator passes it
  // on. The next read waits until the output has taken them, which keeps memory small.
  const done = pipeline(async function* () {
    const chunks: Uint8Array[] = []
    const zip = new Zip((error, chunk) => {
      if (error) throw error
      chunks.push(chunk)
    })
    for (const { name, path } of entries) {
      const file = new ZipDeflate(name)
      zip.add(file)
      for await (const chunk of createReadStream(path)) {
        file.push(chunk)
        yield* chunks.splice(0)
      }
      // The closing push is needed even for an empty file, which gives no chunk at all. Its output
      // leaves with the next entry or after `end`.
      file.push(new Uint8Array(0), true)
    }
    zip.end()
    yield* chunks.splice(0)
  }, output)
  await done
}

async function writeTar(members: Entry[], target: string) {
  const tar = pack()
  const written = pipeline(tar, createWriteStream(target))
  // If a member fails, this promise rejects while nobody awaits it; the handler keeps that from
  // counting as unhandled. The `await` at the end still sees a failure.
  written.catch(() => undefined)
  try {
    for (const { name, path } of members) {
      // A tar header stands before the content and holds its size, so the size must be known
      // first.
      const { size, mtime } = await stat(path)
      await pipeline(createReadStream(path), tar.entry({ name, size, mtime }))
    }
    tar.finalize()
  } catch (error) {
    tar.destroy(error as Error)
    throw error
  }
  await written
}

async function filesBelow(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  // Folders are left out, so an empty one does not appear in the archive.
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
}
