import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { openBrowser } from './harness'

type Functions<T> = { [K in keyof T]: T[K] extends (...args: never[]) => unknown ? T[K] : never }

export interface ModulePage<T> {
  page: Page
  /** What went wrong in the page so far. */
  errors: string[]
  /** Runs an exported function of the module in the page; arguments and result must be plain data. */
  call<K extends keyof T & string>(
    name: K,
    ...args: Parameters<Functions<T>[K]>
  ): Promise<Awaited<ReturnType<Functions<T>[K]>>>
  close(): Promise<void>
}

/** Opens a module of this folder in an empty page, without host and application: enough for what is only drawn. */
export async function openModule<T>(file: string): Promise<ModulePage<T>> {
  const [{ output }] = (await build({
    configFile: resolve('vitest.e2e.config.ts'),
    logLevel: 'warn',
    define: { 'process.env.NODE_ENV': '"test"' },
    build: {
      write: false,
      minify: false,
      lib: { entry: resolve('e2e', file), formats: ['iife'], name: 'testModule' },
      // Workers have no address in an empty page.
      rolldownOptions: { checks: { emptyImportMeta: false } },
    },
  })) as Rolldown.RolldownOutput[]
  const context = await openBrowser({ viewport: { width: 800, height: 600 } })
  const page = await context.newPage()
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await page.setContent('<!doctype html><body style="margin: 0"></body>')
  // As in Firefox, which has touches all the same.
  await page.evaluate(() => delete (window as Partial<Window>).ontouchstart)
  await page.addScriptTag({ content: output[0].code })
  return {
    page,
    errors,
    call: (name, ...args) =>
      page.evaluate(([f, list]) => (window as any).testModule[f](...(list as [])), [name, args] as const),
    close: () => context.browser()!.close(),
  }
}

/** Two clicks whose times belong together, however busy the computer is. */
export async function doubleClick(page: Page, x: number, y: number): Promise<void> {
  const mouse = await page.context().newCDPSession(page)
  const began = Date.now() / 1000
  const press = (type: 'mouseMoved' | 'mousePressed' | 'mouseReleased', clickCount: number, after: number) =>
    mouse.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount, timestamp: began + after })
  await press('mouseMoved', 0, 0)
  for (const click of [1, 2]) {
    await press('mousePressed', click, click * 0.1)
    await press('mouseReleased', click, click * 0.1 + 0.05)
  }
  await mouse.detach()
}
