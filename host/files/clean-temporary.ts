import { readdir, rm, rmdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

const KEPT_FOR = 7 * 24 * 3600 * 1000

/** Pictures and copies pile up while people work; what nobody has touched for a week goes. */
export async function cleanTemporary(folder: string) {
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name)
    // The program may be at work, and remove files itself.
    const found = await stat(path).catch(() => undefined)
    if (!found || found.mtimeMs > Date.now() - KEPT_FOR) continue
    if (entry.isFile()) await rm(path, { force: true })
    // One that holds something stays.
    else if (entry.isDirectory()) await rmdir(path).catch(() => undefined)
  }
}
