import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Job } from '@/extension-framework'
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
    await app.page.waitForFunction(() => globalThis.DE?.deviceManager)
    await app.page.evaluate(openJobPage, { address: app.machines[0].address, names: sources })
    return app
  } catch (error) {
    await app.close()
    throw error
  }
}

async function openJobPage({ address, names }: { address: string; names: string[] }) {
  // What the user has read already.
  localStorage['process-preview-first-tip'] = '1'
  localStorage.learningStatus = 'true'
  const device = await DE.deviceService.getInfoByIp(address)
  const machine = await DE.deviceManager.connect({ ...device, from: 'connect' })
  await DE.deviceManager.choose(machine)
  // They are there already.
  Object.assign(machine.model.job, { program: async (_machine: any, _job: any, program: any) => program, frame() {} })
  DeApi.wasmKit.estimatedTime = async () => ({ code: 0, time: 65 })
  const programs = names.map((name) => ({ name, elements: [] }))
  const job = { mode: 'LASER_PLANE', form: {}, purpose: 'burn', folder: 'task/', elements: [], runs: [{ programs }] }
  DE.jobs.showJob(machine, job as object as Job)
  const { $router } = (document.querySelector('#app') as any).__vue_app__.config.globalProperties
  performance.mark('navigated')
  await $router.push('/process')
}

declare global {
  var graphics: { uploads: number; contexts: Set<WebGL2RenderingContext> }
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
  WebGL2RenderingContext.prototype.bufferData = count(bufferData)
  WebGL2RenderingContext.prototype.bufferSubData = count(bufferSubData)
  globalThis.graphics = counts
}
