import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { placeOf, pressAt, pressBack, startApp, stateOf, type App } from './harness'
import { createShots } from './shots'
import { inkOf, missingIn } from './ink'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'lathmere-files-'))
  await writeFile(join(folder, 'drawing.svg'), DRAWING)
  await writeFile(join(folder, 'photo.png'), await photo())
})
afterAll(() => rm(folder, { recursive: true, force: true }))

const DRAWING = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 30" width="60mm" height="30mm">
  <circle cx="15" cy="15" r="12" fill="none" stroke="black"/>
  <path d="M32 3h24v24h-24z M36 7h16v16h-16z" fill="none" stroke="black"/></svg>`

/** A photo that goes from light to black. */
function photo(): Promise<Buffer> {
  const data = Buffer.alloc(240 * 160).map((_, i) => 200 - Math.round(((i % 240) / 239) * 200))
  return sharp(data, { raw: { width: 240, height: 160, channels: 1 } })
    .png()
    .toBuffer()
}

describe.each(['phone', 'pad'] as const)('on a %s', (screen) => {
  let app: App
  beforeAll(async () => {
    app = await startApp({ machines: ['TK2'], screen, speed: 5 })
  })
  afterAll(() => app?.close())

  const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true })
  const tap = (name: string | RegExp) => button(name).first().tap()
  const press = (action: object) => pressAt(app.machines[0], action)

  const machineState = async () => (await stateOf(app.machines[0])).state

  const typesShown = () =>
    app.page.evaluate(() =>
      dCanvasManager.pages
        .records()
        .map(({ type }) => type)
        .sort(),
    )

  const shot = createShots(screen, () => app.page)

  const selection = () =>
    app.page.evaluate(() => {
      const { transformer, viewport, selection } = dCanvasManager.pages.canvas!
      const { x, y, width, height } = transformer.worldGroupBounds.getRectangle()
      return { ...viewport.toScreen(x + width / 2, y + height / 2), count: selection.displays.length }
    })

  /** Moves what was just put in the middle of the page. */
  async function drag(right: number, down: number) {
    await expect.poll(async () => (await selection()).count).toBeGreaterThan(0)
    const { mouse } = app.page
    const box = await placeOf(app.page.locator('canvas').first())
    const middle = await selection()
    const x = box.x + middle.x
    const y = box.y + middle.y
    await mouse.move(x, y)
    await mouse.down()
    await mouse.move(x + right / 2, y + down / 2, { steps: 4 })
    await mouse.move(x + right, y + down, { steps: 4 })
    await mouse.up()
    await app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.clear())
  }

  async function insertFile(name: string) {
    await tap('Image')
    const chooser = app.page.waitForEvent('filechooser')
    await tap(/^File/)
    await (await chooser).setFiles(join(folder, name))
  }

  test('someone draws, connects a machine, burns a job and finds it all again', async () => {
    const { page } = app
    await tap('Agree and continue')
    await page.waitForURL(/#\/main\/home/)
    await shot('home')

    await tap('Connect machine')
    await shot('search')
    await page.getByRole('dialog').getByRole('button', { name: 'TK2' }).tap()
    await tap('Done')
    // The safety training can wait.
    if (screen === 'phone') await tap('Cancel')
    else await page.locator('.dv-toast, [role=alert], [role=status]').getByRole('button').last().tap()
    await shot('connected')

    await tap('New project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    await shot('editor')
    await tap('Shapes')
    await shot('shapes')
    await page.locator('.shapes-popup__panel button').nth(6).tap()
    await drag(-70, -70)
    await insertFile('drawing.svg')
    await drag(60, -70)
    await insertFile('photo.png')
    await drag(-40, 70)
    await tap('Text')
    await page.keyboard.type('Hello')
    await shot('text')
    // The first one ends the writing, and nothing else.
    await pressBack(page)
    await page.touchscreen.tap(60, 120)
    await shot('drawn')

    await tap('Settings')
    await shot('settings')
    await page.getByText('Material', { exact: true }).tap()
    await tap(/^Basswood plywood/)
    await shot('material')
    await tap('Confirm')
    if (screen === 'phone') await page.locator('.common-modal').getByRole('button', { name: 'Close' }).tap()
    const drawn = await page.evaluate(() => {
      const displayIds = dCanvasManager.shownPages.elementIds()
      return dCanvasManager.drawElements(displayIds, 10)!.toDataURL()
    })

    const process = async () => {
      await tap('Process')
      await page.locator('.common-modal').getByRole('button', { name: 'Process' }).tap()
      await page.waitForURL(/#\/process/)
    }
    await process()
    await shot('legend')
    await tap('Got it')
    await shot('preview')
    await pressBack(page)
    await page.waitForURL(/#\/editor/)
    // As long as nobody has touched the page since, browsers go back whatever it says.
    await button('Image').evaluate((tool: HTMLElement) => tool.click())
    const sheet = page.locator('.action-sheet')
    await sheet.waitFor()
    await pressBack(page)
    await sheet.waitFor({ state: 'detached' })
    await expect.poll(() => page.getByText('Save the project?').count()).toBe(0)
    await pressBack(page)
    await page.getByText('Save the project?').waitFor()
    await tap('Close')
    await process()
    await tap('Framing')
    await shot('framing')
    await tap('Stop')
    await tap(screen === 'phone' ? 'Send to machine' : 'Start')
    await expect.poll(machineState, { timeout: 20_000 }).toBe('ready')
    await shot('ready')
    if (screen === 'phone') {
      // The dialog that explains the button is to be answered first.
      await page.getByRole('dialog', { name: 'Ready to start' }).waitFor()
      await pressBack(page)
      await expect.poll(() => page.getByText('Stop this job?').count()).toBe(0)
    }
    await press({ action: 'clear' })
    await press({ action: 'start' })
    await page.getByText('Processing', { exact: true }).waitFor()
    await shot('running')
    await tap('Pause')
    await page.getByText('Paused', { exact: true }).first().waitFor()
    await shot('paused')
    await press({ action: 'start' })
    await page.getByText('Processing', { exact: true }).waitFor()
    await press({ action: 'speed', factor: 1e6 })
    await page.getByText('Job complete').waitFor({ timeout: 20_000 })
    await shot('finished')

    const burnt = await inkOf(
      Buffer.from(await (await fetch(new URL('picture.png', app.machines[0].panel))).arrayBuffer()),
    )
    const design = await inkOf(Buffer.from(drawn.split(',')[1], 'base64'))
    expect(design.size).toBeGreaterThan(2000)
    expect(missingIn(burnt, design)).toEqual([])
    expect(missingIn(design, burnt)).toEqual([])
    expect((await stateOf(app.machines[0])).complaints).toEqual([])

    await tap(screen === 'phone' ? 'Done' : 'Confirm')
    await shot('done')
    await page.reload()
    await shot('reloaded')
    await tap('Continue editing')
    await page.waitForURL(/#\/editor/)
    await expect.poll(typesShown).toEqual(['BITMAP', 'CIRCLE', 'PATH', 'RECT', 'TEXT'])
    await shot('reopened')
    const tasks = JSON.parse(await readFile(join(app.dataFolder, 'task/currentAndHistoryTask.json'), 'utf8'))
    expect(tasks).toMatchObject([{ currentStatus: 'FINISH_PROCESS' }])
    expect(app.errors).toEqual([])
  })
})
