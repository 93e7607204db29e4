import { lstatSync, mkdirSync, realpathSync } from 'node:fs'
import { dirname, isAbsolute, join, normalize, resolve, sep } from 'node:path'
import type { Folders } from '../bridge/service'

export class PathRefused extends Error {
  constructor(path: string) {
    super(`The path leaves the permitted folders: ${path}`)
  }
}

/**
 * Callers pass full and relative paths without order. A path below a permitted folder is taken as it is,
 * any other belongs below the data root; links are followed before the answer is judged.
 */
export class PathResolver {
  private readonly readable: string[]
  private readonly writable: string[]

  constructor(private readonly folders: Folders) {
    mkdirSync(folders.temp, { recursive: true })
    this.writable = [folders.root, folders.temp]
    this.readable = [...this.writable, folders.main, ...folders.fonts]
  }

  resolve(path: string, purpose: 'read' | 'write' = 'read'): string {
    if (typeof path !== 'string' || path.includes('\0')) throw new PathRefused(String(path))
    const permitted = purpose === 'write' ? this.writable : this.readable
    const given = fromPage(path)
    const absolute = isAbsolute(given) ? normalize(given) : ''
    const isFull = permitted.some((folder) => isInside(absolute, folder))
    const left = !isFull && permitted.some((folder) => isInside(given, folder))
    const found = isFull ? absolute : join(this.folders.root, given)
    if (left || !permitted.some((folder) => isInside(found, folder))) throw new PathRefused(path)
    const real = realPath(found)
    if (!real || !permitted.some((folder) => isInside(real, realPath(folder) ?? folder))) throw new PathRefused(path)
    return found.endsWith(sep) && found.length > 1 ? found.slice(0, -1) : found
  }
}

export function isInside(path: string, folder: string) {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep)
}

/** "/C:/x" and "localhost/x" are forms that only the page uses. */
export function fromPage(path: string) {
  return path.replace(/^localhost(?=\/)/, '').replace(/^[/\\]+(?=[A-Za-z]:[/\\])/, '')
}

export function toPagePath(path: string) {
  const slashed = sep === '\\' ? path.replaceAll('\\', '/') : path
  return slashed.startsWith('/') ? slashed : '/' + slashed
}

/** Follows links in the part of the path that exists; a link to nowhere gives null, since a write would follow it. */
function realPath(path: string): string | null {
  const rest: string[] = []
  for (let current = resolve(path); ; current = dirname(current)) {
    try {
      return join(realpathSync(current), ...rest)
    } catch {
      if (lstatSync(current, { throwIfNoEntry: false })?.isSymbolicLink() || current === dirname(current)) return null
      rest.unshift(current.slice(dirname(current).length).replace(/^[/\\]/, ''))
    }
  }
}
