import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { placeOf, pressAt, startApp, stateOf, type App } from './harness'
import { readBed } from './ink'

const screen = process.env.SCREEN === 'pad' ? 'pad' : 'phone'
let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['NL1'], screen, speed: 10 })
})
afterAll(() => app?.close())

const tap = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first().tap()
async function tapSheet(name: string) {
  const button = app.page.locator('.common-modal').getByRole('button', { name, exact: true })
  await placeOf(button)
  await button.tap()
}
const told = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor()
const press = (action: object) => pressAt(app.machines[0], action)
const machine = (part: string) => expect.poll(async () => (await stateOf(app.machines[0]))[part])

let shots = 0
/** For whoever wants to look at the road: SHOTS names a folder. */
async function shot(name: string) {
  if (!process.env.SHOTS) return
  await app.page.waitForTimeout(600)
  const path = join(process.env.SHOTS, `nl1-${screen}-${String(++shots).padStart(2, '0')}-${name}.png`)
  await app.page.screenshot({ path })
}

/** Where the blade cuts what lies at 60 mm: its area begins 35 mm beside the bed's edge. */
const OUTLINE = [95, 40, 125, 40, 125, 60, 95, 60, 95, 40]

test('a shape is framed by the laser and cut by the blade where it lies', { timeout: 180_000 }, async () => {
  const { page } = app
  await press({ action: 'load', value: 'sheet' })
  await tap('Agree and continue')
  await tap('Connect machine')
  await page.getByRole('dialog').getByRole('button', { name: 'NL1' }).tap()
  await tap('Done')
  await shot('connected')
  // The safety training can wait.
  if (screen === 'phone') await tap('Cancel')
  else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
  await tap('New project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await page.waitForURL(/#\/editor/)
  await told('Refreshed')
  await page.evaluate(async () => {
    const { dCanvasManager, DE } = globalThis as any
    const { editor } = DE.deviceManager.machine.host
    const place = { x: 60, y: 40, width: 30, height: 20 }
    const plain = { scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
    editor.changePage('mode', 'KNIFE_CUT')
    dCanvasManager.currentCanvas.importDisplayJSON([{ id: 'shape', type: 'RECT', ...place, ...plain }])
    dCanvasManager.selectSpecDisplays(['shape'])
    while (DE.deviceManager.dataSource.elements[0]?.id !== 'shape') await new Promise((go) => setTimeout(go, 20))
    editor.changeElements('cutPressure', 150)
  })
  await shot('editor')

  await tap('Process')
  await tapSheet('Framing')
  await machine('activity').toBe('framing')
  await machine('outline').toEqual([OUTLINE])
  await shot('framing')
  await page.getByRole('button', { name: 'Stop', exact: true }).tap()
  await machine('state').toBe('idle')
  await tapSheet('Process')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await shot('preview')
  await tap(screen === 'phone' ? 'Send to machine' : 'Start')
  await machine('state').toBe('ready')
  await shot('ready')
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const box = { left: 850, top: 300, right: 1350, bottom: 700 }
  const cut = { box, cells: (await readBed(app.machines[0])).read(box) }
  expect(compareLines(cut, [OUTLINE])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(app.errors).toEqual([])
})
