/*
 * Tries the shape library and the typing of positions in an editor opened for a TK2. Setup goes
 * the way of a new user up to an empty project. Both tests share this page: the first fills the
 * canvas from the library, the second clears it and draws its own box. Results are read from the
 * canvas records, since the screen alone does not tell exact places.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes } from './editor'
import { openTouch } from './hand'
import { placeOf, startApp, type App } from './harness'

let app: App

beforeAll(async () => {
  app = await startApp()
  const { page } = app
  await button('Agree and continue').tap()
  await button('New project').tap()
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await button('TK2').tap()
  await page.waitForURL(/#\/editor/)
})

afterAll(() => app?.close())

/**
 * Exact names keep embossment-1 from also matching names that merely begin with it.
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first()

test('shapes of the library are looked at, and put on the canvas one beside the other', async () => {
  // The void keeps evaluate from sending the whole changed object back to the test.
  const { page } = app
  // Depth pictures are offered for machines that can carve them.
  await page.evaluate(() => void Object.assign(DE.deviceManager.machine!.model.forms, { RELIEF_PROCESS: {} }))

  // Waits until the page holds this many elements, then reads them once more to hand them over in
  // their order.
  async function elements(count: number) {
    const all = () => page.evaluate(() => dCanvasManager.pages.records())
    await expect.poll(all).toHaveLength(count)
    return all()
  }
  await button('Shapes').tap()
  await page.getByRole('tab', { name: 'Animals' }).tap()
  await button('animal-3').tap()
  const [rabbit] = await elements(1)
  // closeTo allows a difference below 0.005 by default, enough for rounding in the scaled path.
  expect(rabbit).toMatchObject({ type: 'PATH', width: expect.closeTo(40) })

  await page.getByRole('tab', { name: 'Embossing' }).tap()
  const preview = page.locator('.shapes-popup__preview img')
  const middleOf = async (name: string) => (await placeOf(button(name))).middle
  // The tab slides in. Places measured before its first picture is near the left edge would be out
  // of date when the finger comes down.
  await page.waitForFunction(
    () => document.querySelector('[alt=embossment-1]')!.getBoundingClientRect().left < 30,
    undefined,
    { polling: 200 },
  )
  const touch = await openTouch(page)
  // One finger rests and then glides without being lifted: the preview opens, changes to the
  // picture below the finger, and closes at the end.
  await touch('touchStart', await middleOf('embossment-1'))
  await preview.waitFor()
  await touch('touchMove', await middleOf('embossment-8'))
  await page.waitForFunction(() => document.querySelector('.shapes-popup__preview [alt=embossment-8]'))
  await touch('touchEnd')
  await preview.waitFor({ state: 'detached' })

  await button('embossment-2').tap()
  const [, coin] = await elements(2)
  // The second shape is set off by 4 in both directions, so that it does not cover the first.
  expect(coin).toMatchObject({
    type: 'BITMAP',
    x: expect.closeTo(rabbit.x + 4),
    y: expect.closeTo(rabbit.y + 4),
    width: expect.closeTo(40),
  })

  // A step back waits for what is still being loaded, and nothing lands after it.
  let letGo = () => {}
  // Holds the picture's request back until letGo is called, so that Undo surely falls into the
  // loading.
  const held = new Promise<void>((resolve) => {
    letGo = resolve
  })
  // Listening starts before the tap, and the wait follows after it; the other way round the
  // request could be missed.
  const isHeld = page.waitForRequest(/embossment-3/)
  await page.route(/embossment-3/, (route) => held.then(() => route.continue()))
  await button('embossment-3').tap()
  await isHeld
  await button('Undo').tap()
  letGo()
  // Redo becomes available once the step back is done. The same two elements must then be left,
  // with no late third one.
  await expect.poll(() => button('Redo').isEnabled()).toBe(true)
  expect(await elements(2)).toMatchObject([{ id: rabbit.id }, { id: coin.id }])

  await page.touchscreen.tap(60, 120)
  await page.locator('.shapes-popup').waitFor({ state: 'hidden' })
  expect(app.errors).toEqual([])
})

test('a place that is typed takes the place of the old one, with its sign', async () => {
  const { page } = app
  // The shapes of the test before are still there and would appear in the places read below.
  await page.evaluate(() => dCanvasManager.pages.canvas!.page.remove('all'))
  await drawShapes(page, { id: 'box', x: 10, y: 20, width: 30, height: 20 })
  await page.evaluate(() => dCanvasManager.pages.canvas!.selection.setIds(['box']))
  await page.getByRole('button', { name: 'Position', exact: true }).tap()
  await page.getByRole('button', { name: /^X / }).tap()
  const sheet = page.getByRole('dialog')
  const type = async (keys: string) => {
    // The sheet has its own keys, one button for each character: "-15" takes three taps.
    for (const key of keys) await sheet.getByRole('button', { name: key, exact: true }).tap()
  }
  await type('-15')
  const { middle } = await placeOf(sheet.getByRole('textbox').last())
  await page.touchscreen.tap(middle.x, middle.y)
  await type('40')
  // The next tap sets the caret.
  await page.touchscreen.tap(middle.x + 30, middle.y)
  // The caret was set to the right of 40, so the 5 is added and makes 405. The first typed 4 had
  // replaced the old 20 instead of joining it.
  await type('5')
  await sheet.getByRole('button', { name: 'Confirm' }).tap()
  const place = () =>
    page.evaluate(() => dCanvasManager.pages.records().map(({ x, y }) => [Math.round(x), Math.round(y)]))
  await expect.poll(place).toEqual([[-15, 405]])
})
