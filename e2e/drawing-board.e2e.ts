import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTouch } from './hand'
import { asksBeforeClosing, placeOf, startApp, type App } from './harness'

let app: App

beforeAll(async () => {
  app = await startApp()
})

afterAll(() => app?.close())

type Place = [x: number, y: number]

const MM_PER_PIXEL = 25.4 / 96

test('a drawing is made, mended and kept on the canvas in its size, whatever fails', async () => {
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
  await button('Agree and continue').tap()
  await button('New project').tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await button('TK2').tap()
  await page.waitForURL(/#\/editor/)
  await button('Draw').tap()
  const sheet = page.locator('.drawing-board canvas')
  const { x: left, y: top } = await placeOf(sheet)

  const layFingers = await openTouch(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: Place[]) =>
    layFingers(type, ...places.map(([x, y]) => ({ x: left + x, y: top + y })))
  /** The box of the ink on the sheet. */
  const ink = () =>
    sheet.evaluate((canvas: HTMLCanvasElement) => {
      const { width, height } = canvas
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
      const scale = canvas.clientWidth / width
      const columns = new Set<number>()
      const rows = new Set<number>()
      for (let i = 0; i < width * height; i++) {
        if (data[i * 4 + 3] < 128) continue
        columns.add(i % width)
        rows.add(Math.floor(i / width))
      }
      const ends = (places: Set<number>) => [...places].sort((a, b) => a - b)
      const x = ends(columns)
      const y = ends(rows)
      return x.length ? [x[0], y[0], x.at(-1)! + 1, y.at(-1)! + 1].map((end) => Math.round(end * scale)) : []
    })
  const undo = button('Undo')
  const keep = button('Confirm')

  // Steps that cannot be written down are not lost.
  let refused = 0
  await page.route(/savefile.*graffiti/, (route) => {
    refused++
    return route.abort()
  })
  await sheet.tap({ position: { x: 150, y: 300 } })
  // The dot of a finger that trembles.
  await expect.poll(ink).toEqual([147, 297, 153, 303].map((end) => expect.closeTo(end, -1)))
  await expect.poll(() => asksBeforeClosing(page)).toBe(true)
  await undo.tap()
  await expect.poll(ink).toEqual([])
  await expect.poll(() => asksBeforeClosing(page)).toBe(false)
  await touch('touchStart', [50, 100])
  for (let x = 52; x <= 250; x += 2) await touch('touchMove', [x, 100], [x, 300])
  await touch('touchEnd')
  await expect.poll(ink).toEqual([47, 97, 253, 106])
  await expect.poll(() => refused).toBe(2)
  await page.unroute(/savefile.*graffiti/)

  await page.mouse.move(left + 100, top + 200)
  await page.mouse.down()
  await page.mouse.move(left + 100, top + 260)
  await page.mouse.up()
  await expect.poll(ink).toEqual([47, 97, 253, 263])

  await page.getByRole('tab', { name: 'Eraser' }).tap()
  await page.mouse.move(left + 240, top + 60)
  await page.mouse.down()
  await page.mouse.move(left + 240, top + 140)
  await page.mouse.up()
  await expect.poll(ink).toEqual([47, 97, 220, 263])
  const folder = join(app.dataFolder, 'temporary/graffiti')
  const filed = async () =>
    Promise.all((await readdir(folder)).map(async (name) => (await stat(join(folder, name))).size))
  const bytes = await sheet.evaluate((canvas: HTMLCanvasElement) => canvas.width * canvas.height * 4)
  await expect.poll(filed).toEqual([bytes, bytes])
  await undo.tap()
  await expect.poll(ink).toEqual([47, 97, 253, 263])
  await undo.tap()
  await expect.poll(ink).toEqual([47, 97, 253, 106])
  await undo.tap()
  await expect.poll(ink).toEqual([])
  await expect.poll(() => undo.isDisabled()).toBe(true)
  await expect.poll(() => keep.isDisabled()).toBe(true)
  for (const right of [253, 253, 220]) {
    await button('Redo').tap()
    await expect.poll(async () => (await ink())[2]).toBe(right)
  }

  // Neither the way out nor the way back from it throws anything away.
  const question = page.getByText('Leave the drawing board?')
  await button('Cancel').tap()
  await question.waitFor()
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await expect.poll(ink).toEqual([47, 97, 220, 263])

  await page.route(/trace-worker/, (route) => route.abort())
  await keep.tap()
  await page.getByText("Couldn't save").waitFor()
  await expect.poll(ink).toEqual([47, 97, 220, 263])
  await page.unroute(/trace-worker/)
  await keep.tap()
  await page.locator('.drawing-board').waitFor({ state: 'detached' })
  await expect.poll(filed).toEqual([])
  const elements = await page.evaluate(() => dCanvasManager.pages.records())
  const size = { width: 173 * MM_PER_PIXEL, height: 166 * MM_PER_PIXEL }
  expect(elements).toMatchObject([
    { type: 'PATH', fillRule: 'evenodd', width: expect.closeTo(size.width, 0), height: expect.closeTo(size.height, 0) },
  ])
  expect(app.errors).toEqual([])
})
