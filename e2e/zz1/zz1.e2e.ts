import { readFile, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { sharedModules } from '../../scripts/aliases'
import { pressAt, startApp, stateOf, untilStarted, type App } from '../harness'
import { startZz1 } from './machine'

let app: App
let device: Awaited<ReturnType<typeof startZz1>>
let atMachine: { name: string; address: string; panel: string }
beforeAll(async () => {
  app = await startApp({ machines: [] })
  device = await startZz1(new URL(app.url).hostname.replace(/\d+$/, '2'))
  atMachine = { name: 'ZZ1', address: device.machine.address, panel: device.panelUrl }
  await addModel(join(app.dataFolder, 'exts'))
  await app.page.reload()
  await untilStarted(app.page)
})
afterAll(async () => {
  await app?.close()
  await device?.close()
})

/** As an update would bring it: a package, and a row in the table of models. */
async function addModel(exts: string) {
  const folder = join(exts, 'ZZ1')
  await build({
    ...{ configFile: false, logLevel: 'error', publicDir: false },
    build: {
      ...{ outDir: folder, target: 'es2022', minify: false },
      lib: { entry: resolve('e2e/zz1/model.ts'), formats: ['es'], fileName: () => 'index.js' },
      rolldownOptions: { external: Object.keys(sharedModules) },
    },
  })
  await writeFile(join(folder, 'deviceConfig.js'), "export { deviceConfig } from './index.js'")
  await writeFile(join(folder, 'ext.json'), '{ "extId": "ZZ1", "version": "1.0.0", "frameworkApi": "2.0" }')
  const row = { name: 'ZZ1', extId: 'ZZ1', versionId: '99', workspaceId: 'zz1', tagName: 'ZZ1' }
  const table = await readFile(join(exts, 'index.js'), 'utf8')
  await writeFile(join(exts, 'index.js'), table.replace('[', `[${JSON.stringify(row)},`))
}

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first()
const tap = (name: string | RegExp) => button(name).tap()
const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const tapSheet = (name: string) => app.page.locator('.common-modal').getByRole('button', { name, exact: true }).tap()
const stateNow = async () => (await stateOf(atMachine)).state
async function press(action: object, then?: string) {
  // Its button does nothing before it has a job.
  await expect.poll(stateNow).not.toBe('idle')
  await pressAt(atMachine, action)
  if (then) await told(then)
}

test('a model that nobody knew is found, frames, burns, is paused and cancelled, and keeps to its bed', async () => {
  const { page } = app
  await tap('Agree and continue')
  await tap('Connect machine')
  await page.getByRole('dialog').getByRole('button', { name: 'ZZ1' }).tap()
  await tap('Done')
  // The safety training can wait.
  await tap('Cancel')
  await tap('Create your first project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForURL(/#\/editor/)
  await tap('Shapes')
  await page.locator('.shapes-popup__panel button').first().tap()
  await page.waitForFunction('dCanvasManager.selectLength')

  await tap('Process')
  await tapSheet('Process')
  await tap('Start anyway')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await tap('Framing')
  await tap('Stop framing')
  await tap('Send to machine')
  await press({ action: 'start' }, 'Processing')
  await tap('Pause')
  await told('Paused')
  await press({ action: 'start' }, 'Processing')
  await press({ action: 'speed', factor: 1e6 }, 'Job complete')
  const { complaints, revision } = await stateOf(atMachine)
  expect(complaints).toEqual([])
  expect(revision).toBeGreaterThan(0)

  await pressAt(atMachine, { action: 'speed', factor: 1 })
  await tap('Process again')
  await tap('Send to machine')
  await press({ action: 'start' }, 'Processing')
  await tap('Cancel')
  await tap('OK')
  await page.waitForURL(/#\/editor/)
  await expect.poll(stateNow).toBe('idle')

  await page.evaluate(() => {
    const upright = { scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
    const tooLong = { id: 'long', type: 'RECT', x: 10, y: 10, width: 250, height: 10, ...upright }
    ;(globalThis as any).dCanvasManager.currentCanvas.importDisplayJSON([tooLong])
  })
  await tap('Process')
  await tapSheet('Process')
  await told('The design reaches beyond the working area. Move it inside or make it smaller.')
  expect(app.errors).toEqual([])
})
