import type { HostContext, HostMethod } from '../../bridge/service'

export function basicFileMethods({ folders, pagePath }: HostContext): Record<string, HostMethod> {
  return {
    getAPPHomePath: () => pagePath(folders.root),
  }
}
