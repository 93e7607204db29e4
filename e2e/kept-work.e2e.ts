import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toPagePath } from '../host/paths/path-resolver'
import { drawShapes, tapOnPage } from './editor'
import { asksBeforeClosing, openElsewhere, startApp, startHostProgram, untilStarted, type App } from './harness'

/** Below those that systems hand out. */
const port = 21_000 + Math.floor(Math.random() * 10_000)
let app: App
beforeAll(async () => {
  app = await startApp({ machines: [], port })
  await begin(app.page)
  await app.page.evaluate(() => DE.deviceManager.changeDevice('TK2'))
  await app.page.evaluate(() => void DE.deviceManager.machine!.app.router.push('/editor'))
  await app.page.waitForFunction(() => DE.projectStore?.flags.haveOpenProject)
})
afterAll(() => app?.close())

async function begin(page: Page): Promise<void> {
  await page.evaluate(() => localStorage.setItem('PRIVACY_NEW_KEY', 'true'))
  await page.reload()
  await untilStarted(page)
}

const RECT = { type: 'RECT', x: 10, y: 10, width: 20, height: 5 } as const
const widths = () => app.page.evaluate(() => dCanvasManager.pages.records().map(({ width }) => Math.round(width!)))

test('one browser works at a time, and hands its work over as it is', async () => {
  const { page } = app
  const tap = (tab: Page, name: string) => tab.getByRole('button', { name }).first().tap()
  const elements = (tab: Page) =>
    expect.poll(() => tab.evaluate(() => globalThis.dCanvasManager?.pages.records().length))
  await drawShapes(page, RECT)
  const other = await openElsewhere(app)
  await tap(other, 'Continue editing')
  await elements(other).toBe(1)

  // The first one may begin again, with what was done meanwhile.
  await tap(other, 'Shapes')
  await other.locator('.shapes-popup__panel button').first().tap()
  await elements(other).toBe(2)
  await other.locator('.shapes-popup').getByRole('button', { name: 'Close' }).tap()
  await tap(other, 'Draw')
  const board = other.locator('.drawing-board')
  await board.locator('canvas').tap()
  await expect.poll(() => board.getByRole('button', { name: 'Undo' }).isEnabled()).toBe(true)
  await tap(page, 'Use it here')
  await tap(page, 'Continue editing')
  await elements(page).toBe(3)
  await other.getByRole('button', { name: 'Use it here' }).waitFor()
  await other.close()
})

test('whoever goes back from a page that was loaded anew finds his work again', async () => {
  const { page } = app
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).first().tap()
  // The other page comes before the editor would have kept this.
  await drawShapes(page, { ...RECT, width: 33 })
  await expect.poll(widths).toContain(33)
  const work = await widths()
  await tap('Settings')
  await tap(/^Material/)
  await page.waitForURL(/more-material/)
  await expect.poll(() => asksBeforeClosing(page)).toBe(false)
  await page.reload()
  await untilStarted(page)
  await tap('Back')
  await tap('Continue editing')
  await expect.poll(widths).toEqual(work)
})

test('points, a pen line and parts are kept while they are edited', async () => {
  const { page } = app
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).first().tap()
  /** The elements, as another start finds them. */
  async function reload(): Promise<number[][]> {
    // After a slow save the next one waits for ten times as long.
    await expect.poll(() => asksBeforeClosing(page), { timeout: 100_000 }).toBe(false)
    await page.reload()
    await tap('Continue editing')
    await page.waitForFunction(() => globalThis.DE?.projectStore.flags.haveOpenProject)
    return page.evaluate(() =>
      dCanvasManager.pages.records().map(({ x, y, width, height }) => [x, y, width!, height!].map(Math.round)),
    )
  }
  await page.evaluate(async () => {
    await DE.projectStore.leave()
    await DE.projectStore.create()
  })
  await drawShapes(page, { ...RECT, x: 100, y: 100, width: 100, height: 80 })
  await tap('Edit points')
  await tapOnPage(page, 200, 180)
  await tap('Delete')
  await tapOnPage(page, 300, 300)
  await tap('Pen')
  await tapOnPage(page, 40, 60)
  await tapOnPage(page, 240, 60)
  // Nobody has said "Done".
  expect(await reload()).toEqual([[40, 60, 200, 120]])

  await page.evaluate(() => dCanvasManager.pages.canvas!.selection.selectAll())
  await tap('Edit parts')
  await tapOnPage(page, 140, 60)
  await tap('Delete')
  expect(await reload()).toEqual([[100, 100, 100, 80]])
})

const good = { ...RECT, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 }, id: 'good', width: 12 }
const map = (value: unknown[]) => ({ dataType: 'Map', value })
const PLAIN = { mode: 'LASER_PLANE', data: {}, displays: map([]) }

async function open(content: object) {
  const path = join(app.dataFolder, 'outside.lmr')
  const text = JSON.stringify({ version: '2.1.0', canvasId: 'p', extId: 'TK2', ...content })
  // As text: JSON has no endless numbers of its own.
  await writeFile(path, text.replaceAll('"HUGE"', '1e308').replaceAll('"ENDLESS"', '1e999'))
  return app.page.evaluate((file) => DE.projectStore.create(file).then(() => '', String), toPagePath(path))
}

test('of a damaged project opens what can be read, and others after it', async () => {
  const damaged = [
    { x: 'HUGE' },
    { width: 'ENDLESS' },
    { scale: { x: 'HUGE', y: 1 } },
    { type: 'PATH', dPath: 'M0 0L1e300 9' },
    { type: 'UNKNOWN' },
    { type: undefined },
  ].map((damage, i) => ({ ...good, id: `bad${i}`, ...damage }))
  const pages = [null, { id: 'p', displays: [null, ...damaged, good], groupData: null }, { id: 'q' }, { id: 'r' }]
  const records = map([
    [
      'p',
      {
        ...PLAIN,
        displays: map([
          ['good', { data: { VECTOR_ENGRAVING: null } }],
          ['bad0', null],
        ]),
      },
    ],
    ['q', { mode: 'LASER_PLANE' }],
    ['r', null],
  ])
  const project = { canvas: [{ id: 'p', displays: [good] }] }
  const files = [{ canvas: pages, device: { data: records } }, { ...project, device: { data: { p: PLAIN } } }, project]
  for (const file of files) {
    expect(await open(file)).toBe('')
    await expect.poll(widths).toEqual([12])
    expect(await app.page.evaluate(() => DE.projectStore.saveCurrent())).toBe(true)
  }
  expect(app.errors).toEqual([])
})

test('a project in a mode that the machine lacks falls back to the plain one, and says so', async () => {
  const data = { VECTOR_CUTTING: { materialType: 'customize', parameter: { customize: { power: 5 } } } }
  const element = { type: 'RECT', processingType: 'VECTOR_CUTTING', processIgnore: true, data }
  const openIn = async (mode: string) => {
    const page = { ...PLAIN, mode, displays: map([['good', element]]) }
    await open({ extId: 'XX1', canvas: [{ id: 'p', displays: [good] }], device: { data: map([['p', page]]) } })
    return app.page.evaluate(async () => {
      const { mode, displays } = DE.processingValues.copyPage()
      const [{ processIgnore }] = displays.values()
      return [mode, processIgnore]
    })
  }
  const notice = app.page.getByText("This machine doesn't have the project's processing mode")
  expect(await openIn('SCREEN_PRINT')).toEqual(['SCREEN_PRINT', true])
  expect(await notice.count()).toBe(0)
  expect(await openIn('LASER_CYLINDER_CURVED_SURFACE')).toEqual(['LASER_PLANE', true])
  await notice.waitFor()
  if (process.env.SHOTS) await app.page.screenshot({ path: join(process.env.SHOTS, 'mode-replaced.png') })
})

test('a page that stays open while the application is replaced saves its work, and loads itself anew once', async () => {
  const { page, dataFolder } = app
  await page.evaluate(() => DE.projectStore.create())
  await page.evaluate(() => document.querySelector('script[type=module][src]')!.setAttribute('src', '/earlier.js'))
  let loads = 0
  page.on('load', () => loads++)
  await app.killHost()
  await drawShapes(page, { ...RECT, width: 44 })
  const host = await startHostProgram({ dataFolder, machines: [], port })
  try {
    await expect.poll(() => loads).toBe(1)
    await page.getByRole('button', { name: 'Continue editing' }).tap()
    await expect.poll(widths).toEqual([44])
    expect(loads).toBe(1)
  } finally {
    await host.stop()
  }
})
