import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { startApp, type App, type AppOptions } from './harness'

/** The job page of a TK2, for files that are there already. The preview draws the sources among them. */
export async function openPreview(
  files: Record<string, string | Uint8Array>,
  sources = Object.keys(files),
  options: AppOptions = {},
): Promise<App> {
  const app = await startApp({ machines: ['TK2'], ...options })
  try {
    await mkdir(join(app.dataFolder, 'task'), { recursive: true })
    for (const [name, content] of Object.entries(files)) await writeFile(join(app.dataFolder, 'task', name), content)
    await app.page.addInitScript(countUploads)
    await app.page.reload()
    await app.page.waitForFunction('globalThis.DE?.deviceManager')
    await app.page.evaluate(openJobPage, { address: app.machines[0].address, names: sources })
    return app
  } catch (error) {
    await app.close()
    throw error
  }
}

async function openJobPage({ address, names }: { address: string; names: string[] }) {
  const { DE, DeApi } = globalThis as any
  // What the user has read already.
  Object.assign(localStorage, { 'process-preview-first-tip': '1', learningStatus: 'true' })
  const device = await DE.deviceService.getInfoByIp(address)
  const ext = await DE.deviceManager.connectExt({ ...device, from: 'connect' })
  await DE.deviceManager.updateCurrentInstanceId(ext)
  const code = names.map((name) => `${DeApi.appDataPath}/task/${name}`)
  ext.processing.calculateGCode = async () => ({ code, preViewPath: '', processingMode: 'LASER_PLANE' })
  ext.processing.estimatedTime = async () => 65
  const { $router } = (document.querySelector('#app') as any).__vue_app__.config.globalProperties
  performance.mark('navigated')
  await $router.push('/process')
}

/** Keeps the number of buffers that went to the graphics card, and the drawing contexts. */
function countUploads() {
  const counts = { uploads: 0, contexts: new Set<WebGL2RenderingContext>() }
  const { bufferData, bufferSubData } = WebGL2RenderingContext.prototype
  const count = (original: (...args: any[]) => void) =>
    function (this: WebGL2RenderingContext, ...args: any[]) {
      counts.uploads++
      counts.contexts.add(this)
      original.apply(this, args)
    }
  Object.assign(WebGL2RenderingContext.prototype, {
    bufferData: count(bufferData),
    bufferSubData: count(bufferSubData),
  })
  Object.assign(globalThis, { graphics: counts })
}
