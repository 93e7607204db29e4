import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { compareLines, comparePicture } from '../machines/motion/compare'
import { readBed } from './ink'
import { placeOf, pressAt, startApp, stateOf, untilStarted, type App } from './harness'

const screen = process.env.SCREEN === 'pad' ? 'pad' : 'phone'
let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['VR1'], screen, speed: 5 })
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
  const path = join(process.env.SHOTS, `${screen}-${String(++shots).padStart(2, '0')}-${name}.png`)
  await app.page.screenshot({ path })
}

type Rect = [x: number, y: number, width: number, height: number]
const LINE: Rect = [15, 20, 30, 20]
const FILL: Rect = [65, 20, 20, 20]
const PHOTO: Rect = [15, 60, 12, 8]
const outlineOf = ([x, y, w, h]: Rect) => [x, y, x + w, y, x + w, y + h, x, y + h, x, y]

/** A line for the blue beam, a filled shape for the infrared one, and a photo. */
const draw = () =>
  app.page.evaluate(
    async (places) => {
      const { dCanvasManager, DE } = globalThis as any
      const at = (id: string) => {
        const [x, y, width, height] = places[id]
        return { id, x, y, width, height, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
      }
      const photo = Object.assign(document.createElement('canvas'), { width: 120, height: 80 })
      const pen = photo.getContext('2d')!
      pen.fillStyle = '#666'
      pen.fillRect(0, 0, 120, 80)
      dCanvasManager.currentCanvas.importDisplayJSON([
        { ...at('line'), type: 'RECT' },
        { ...at('fill'), type: 'RECT', isFill: true },
        { ...at('photo'), type: 'BITMAP', base64: photo.toDataURL() },
      ])
      const values: Record<string, object> = {
        line: { power: 50, speed: 100 },
        fill: { power: 40, speed: 400, processingLightSource: 'red' },
        photo: { powerMinMaxRange: [1, 60] },
      }
      const { editor } = DE.deviceManager.machine.host
      for (const [id, fields] of Object.entries(values)) {
        dCanvasManager.selectSpecDisplays([id])
        while (DE.deviceManager.dataSource.elements[0]?.id !== id) await new Promise((go) => setTimeout(go, 20))
        for (const [name, value] of Object.entries(fields)) editor.changeElements(name, value)
      }
      dCanvasManager.currentCanvas.clearSelected()
    },
    { line: LINE, fill: FILL, photo: PHOTO } as Record<string, Rect>,
  )

async function compareBed() {
  const bed = await readBed(app.machines[0])
  const box = { left: 100, top: 150, right: 500, bottom: 450 }
  expect(compareLines({ box, cells: bed.read(box) }, [outlineOf(LINE)])).toEqual({ stray: 0, missing: 0 })
  for (const [x, y, width, height] of [FILL, PHOTO]) {
    const isInside = (px: number, py: number) => px > x && px < x + width && py > y && py < y + height
    const around = { left: x - 5, top: y - 5, right: x + width + 5, bottom: y + height + 5 }
    expect(comparePicture(bed, around, (px, py) => (isInside(px, py) ? 255 : 0))).toBeLessThan(0.01)
  }
}

test(
  'a drawing for both light sources is framed as it is selected, and burnt where it lies',
  { timeout: 180_000 },
  async () => {
    const { page } = app
    await tap('Agree and continue')
    await tap('Connect machine')
    await page.getByRole('dialog').getByRole('button', { name: 'VR1' }).tap()
    await tap('Done')
    // The safety training can wait.
    if (screen === 'phone') await tap('Cancel')
    else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
    await tap('New project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    await draw()

    await tap('Process')
    await tapSheet('Framing')
    await machine('outline').toEqual([outlineOf([15, 20, 70, 48])])
    await page.evaluate("dCanvasManager.selectSpecDisplays(['fill'])")
    await machine('outline').toEqual([outlineOf(FILL)])
    await shot('framing')
    await tapSheet('Process')
    await page.waitForURL(/#\/process/)
    await tap('Got it')
    await shot('preview')
    await tap(screen === 'phone' ? 'Send to machine' : 'Start')
    await machine('state').toBe('ready')
    await shot('ready')
    await press({ action: 'start' })
    await told('Preheating the infrared laser')
    await shot('heating')
    await told('Processing')
    await tap('Pause')
    await told('Paused')

    await page.reload()
    await untilStarted(page)
    await page.waitForFunction("DE.deviceManager.deviceInfo?.status === 'PAUSE_PROCESS'")
    await tap('Continue editing')
    await shot('reloaded')
    await press({ action: 'start' })
    await press({ action: 'speed', factor: 1e6 })
    // Its page comes by itself.
    await told('Job complete')
    await shot('finished')
    await compareBed()

    await press({ action: 'speed', factor: 5 })
    await tap('Process again')
    await tap(screen === 'phone' ? 'Send to machine' : 'Start')
    await machine('state').toBe('ready')
    await press({ action: 'start' })
    await told('Processing')
    await tap('Cancel')
    await tap('OK')
    await machine('state').toBe('idle')
    await machine('complaints').toEqual([])
    expect(app.errors).toEqual([])
  },
)

test.runIf(screen === 'phone')(
  'the extender is lined up before its first job, and the head is brought into focus',
  async () => {
    const { page } = app
    await page.waitForURL(/#\/editor/)
    await tap('Settings')
    await page.evaluate("DE.deviceManager.machine.host.editor.changePage('mode', 'LASER_EXTENDER')")
    await tap('Calibrate now')
    await tap('Next')
    await told('Step 2: Fix loosely')
    await tap('Next')
    await machine('activity').toBe('framing')
    await shot('lining-up')
    await tap('Next')
    await told('Step 4: Done')
    await tap('Done')
    await page.waitForURL(/#\/editor/)
    await machine('activity').toBe(null)

    await tap('Initialize')
    await tap('Confirm')
    await tap(/^Thickness/)
    for (const key of ['5', 'Confirm']) await tap(key)
    await expect.poll(async () => (await stateOf(app.machines[0])).values['Head height']).toBe('87.6 mm')
    await page.getByRole('button', { name: 'Thickness 5' }).waitFor()
    expect(app.errors).toEqual([])
  },
)
