import type { HostContext } from '../../bridge/service'

/** Some callers put the data root in front of a path that has it already. */
export class KitPaths {
  constructor(private readonly context: HostContext) {}

  read(path: string): string {
    return this.context.resolvePath(this.once(path), 'read')
  }

  write(path: string): string {
    return this.context.resolvePath(this.once(path), 'write')
  }

  /** Path by which the page names a file of the host's. */
  page(path: string): string {
    return this.context.pagePath(path)
  }

  private once(path: string): string {
    const root = this.context.pagePath(this.context.folders.root)
    const again = String(path).lastIndexOf(`${root}/`)
    return again > 0 ? path.slice(again) : path
  }
}

export function plainName(name: string): string {
  if (/[\\/]/.test(name)) throw new Error(`Not a plain file name: ${name}`)
  return name
}
