import type { Locator } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTouch } from './hand'
import { placeOf, startApp, type App } from './harness'

let app: App
beforeEach(async () => {
  app = await startApp()
  const { page } = app
  await tap('Agree and continue')
  await tap('New project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await tap('TK2')
  await page.waitForURL(/#\/editor/)
})
afterEach(() => app?.close())

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first()
const tap = (name: string | RegExp) => button(name).tap()
const namesIn = (panel: string) => app.page.locator(`.${panel}`).allInnerTexts()

async function insertShape(index: number) {
  const count = () => app.page.evaluate(() => dCanvasManager.pages.records().length)
  const before = await count()
  await tap('Shapes')
  await app.page.locator('.shapes-popup__panel button').nth(index).tap()
  await expect.poll(count).toBe(before + 1)
  await tap('Close')
  await app.page.locator('.shapes-popup').waitFor({ state: 'hidden' })
}

async function closePanel() {
  await tap('Close')
  await app.page.locator('.list-panel').waitFor({ state: 'detached' })
}

/** Holds something with a finger until it can be dragged, and takes it to another place. */
async function drag(from: Locator, to: Locator) {
  const start = (await placeOf(from)).middle
  const end = (await placeOf(to)).middle
  const touch = await openTouch(app.page)
  await touch('touchStart', start)
  await app.page.waitForTimeout(500)
  for (let i = 1; i <= 8; i++) {
    await touch('touchMove', { x: start.x, y: start.y + ((end.y - start.y) * i) / 8 })
    await app.page.waitForTimeout(40)
  }
  await touch('touchEnd')
}

/** The project comes back as it was left. */
async function reload() {
  await app.page.evaluate(() => DE.projectStore.saveCurrent())
  await app.page.reload()
  await tap('Continue editing')
  await app.page.waitForURL(/#\/editor/)
}

test('canvases are added, drawn on, named, sorted and deleted', async () => {
  const { page } = app
  const card = (name: string) => page.locator('.canvas-card', { hasText: name })
  const types = () => app.page.evaluate(() => dCanvasManager.pages.records().map(({ type }) => type))
  const canUndo = () => button('Undo').isEnabled()

  await insertShape(0)
  const first = await types()
  await tap('Canvases')
  await tap('Add')
  await expect.poll(types).toEqual([])
  await expect.poll(() => namesIn('canvas-card')).toEqual(['Canvas 1', 'Canvas 2'])
  await closePanel()
  await expect.poll(canUndo).toBe(false)
  await insertShape(5)
  await insertShape(5)
  const second = await types()

  await tap('Canvases')
  await card('Canvas 1').tap()
  await expect.poll(types).toEqual(first)
  await closePanel()
  await tap('Undo')
  await expect.poll(types).toEqual([])
  await tap('Redo')

  await tap('Canvases')
  await drag(card('Canvas 1'), card('Canvas 2'))
  await expect.poll(() => namesIn('canvas-card')).toEqual(['Canvas 2', 'Canvas 1'])
  await tap('Edit')
  await tap('Rename: Canvas 2')
  await page.getByRole('textbox').fill('Lid')
  await tap('Confirm')
  await tap('Done')
  await card('Lid').tap()
  await expect.poll(types).toEqual(second)
  await closePanel()
  await tap('Undo')
  await expect.poll(types).toEqual(second.slice(1))

  await reload()
  await expect.poll(types).toEqual(second.slice(1))
  await tap('Canvases')
  await expect.poll(() => namesIn('canvas-card')).toEqual(['Lid', 'Canvas 1'])
  await tap('Edit')
  await tap('Delete: Lid')
  await page.locator('.tip-modal').getByRole('button', { name: 'Delete' }).tap()
  await expect.poll(types).toEqual(first)
  await expect.poll(() => namesIn('canvas-card')).toEqual(['Canvas 1'])
  await expect.poll(() => button('Delete: Canvas 1').isDisabled()).toBe(true)
  expect(app.errors).toEqual([])
})

test('elements move to layers, which are sorted, named, hidden and deleted', async () => {
  const { page } = app
  const names = () => namesIn('layer-row__name')
  const colors = () =>
    app.page.evaluate(() =>
      dCanvasManager.pages
        .records()
        .map(({ layerTag }) => layerTag)
        .sort(),
    )
  const burnt = () =>
    app.page.evaluate(async () => {
      const { jobs } = DE
      const machine = DE.deviceManager.machine!
      const page = await machine!.app.page('frame')
      const { elements } = await jobs.prepareJob(machine, page, 'frame', new AbortController().signal, [])
      return elements.flatMap(({ items }) => items.map(({ layerTag }) => layerTag))
    })

  await insertShape(0)
  await insertShape(5)
  await tap('Move to layer')
  await page.getByRole('radio', { name: 'Red' }).tap()
  await expect.poll(colors).toEqual(['#000000', '#fe0002'])
  await tap('Layers')
  await expect.poll(names).toEqual(['Red', 'Black'])
  await drag(page.locator('.layer-row', { hasText: 'Red' }), page.locator('.layer-row', { hasText: 'Black' }))
  await expect.poll(names).toEqual(['Black', 'Red'])
  expect(await app.page.evaluate(() => dCanvasManager.layers.order())).toEqual(['#fe0002', '#000000'])

  expect((await burnt()).sort()).toEqual(['#000000', '#fe0002'])
  await page.getByRole('switch', { name: /Black/ }).tap()
  await expect.poll(burnt).toEqual(['#fe0002'])

  // What is put into a hidden layer shows it, and "Undo" hides it again.
  const black = page.getByRole('switch', { name: /Black/ })
  await tap('Red')
  await closePanel()
  await tap('Move to layer')
  await page.getByRole('radio', { name: 'Black' }).tap()
  await expect.poll(burnt).toEqual(['#000000', '#000000'])
  await tap('Undo')
  await expect.poll(burnt).toEqual(['#fe0002'])
  await tap('Layers')
  await expect.poll(() => black.getAttribute('aria-checked')).toBe('false')

  await tap('Edit')
  await tap('Rename: Red')
  await page.getByRole('textbox').fill('Cut')
  await tap('Confirm')
  await expect.poll(names).toEqual(['Black', 'Cut'])
  await tap('Done')
  await closePanel()

  await reload()
  await tap('Layers')
  await expect.poll(names).toEqual(['Black', 'Cut'])
  await expect.poll(() => page.getByRole('switch', { name: /Black/ }).getAttribute('aria-checked')).toBe('false')
  await tap('Cut')
  expect(await app.page.evaluate(() => dCanvasManager.selection.records.map(({ layerTag }) => layerTag))).toEqual([
    '#fe0002',
  ])
  await tap('Edit')
  await tap('Delete: Black')
  await page.locator('.tip-modal').getByRole('button', { name: 'Delete' }).tap()
  await expect.poll(names).toEqual(['Cut'])
  await tap('Done')
  await closePanel()
  await tap('Undo')
  await expect.poll(colors).toEqual(['#000000', '#fe0002'])
  expect(app.errors).toEqual([])
})
