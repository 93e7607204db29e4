import { readFile } from 'node:fs/promises'
import type { Server } from 'node:http'
import { resolve } from 'node:path'

/** Serves the page from its sources and replaces changed modules in the open page. */
export async function developPage(source: string, server: Server) {
  const { createServer } = await import('vite')
  const vite = await createServer({
    root: source,
    configFile: resolve(source, 'vite.config.ts'),
    appType: 'custom',
    // The first line that the host prints is its address.
    logLevel: 'warn',
    server: { middlewareMode: true, hmr: { server }, allowedHosts: true },
  })
  return {
    modules: vite.middlewares,
    html: async (url: string) => vite.transformIndexHtml(url, await readFile(resolve(source, 'index.html'), 'utf8')),
    close: () => vite.close(),
  }
}
