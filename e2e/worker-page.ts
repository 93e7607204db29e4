import { resolve } from 'node:path'
import { build, type Rolldown } from 'vite'
import type { ModulePage } from './canvas-page'
import { openBrowser } from './harness'

const ORIGIN = 'http://workers.test'
const TYPES: Record<string, string> = { js: 'text/javascript', wasm: 'application/wasm' }

/** Opens a module of this folder with the scripts of its workers as files beside it, as the application has them. */
export async function openWorkerModule<T>(file: string): Promise<ModulePage<T>> {
  const { output } = (await build({
    configFile: resolve('vitest.e2e.config.ts'),
    logLevel: 'error',
    publicDir: false,
    worker: { format: 'es' },
    build: {
      write: false,
      minify: false,
      target: 'es2022',
      rolldownOptions: {
        input: { main: resolve('e2e', file) },
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: '[name].js' },
      },
    },
  })) as Rolldown.RolldownOutput
  const files = new Map(output.map((item) => [`/${item.fileName}`, item.type === 'chunk' ? item.code : item.source]))
  const context = await openBrowser({ viewport: { width: 800, height: 600 } })
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await context.route(`${ORIGIN}/**`, (route) => {
    const { pathname } = new URL(route.request().url())
    const body = pathname === '/' ? '<!doctype html>' : files.get(pathname)
    const contentType = TYPES[pathname.split('.').pop()!] ?? 'text/html'
    return body === undefined ? route.fulfill({ status: 404 }) : route.fulfill({ contentType, body: Buffer.from(body) })
  })
  await page.goto(ORIGIN)
  await page.evaluate('import("/main.js").then((module) => void (window.testModule = module))')
  return {
    page,
    errors,
    call: (name, ...args) =>
      page.evaluate(([f, list]) => (window as any).testModule[f](...(list as [])), [name, args] as const),
    close: () => context.browser()!.close(),
  }
}
