/*
 * Edits shapes with fingers: points, parts and masks of photos. A test gives places in millimetres
 * of the canvas, placeAt turns them into places on the screen, and drag and touch send them as
 * real touches. Results come back as bounds in millimetres, rounded by elements() because touches
 * are not exact. The tests share one project, and drawAlone clears it before each of them.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes } from './editor'
import { openTouch } from './hand'
import { startApp, type App } from './harness'

let app: App

beforeAll(async () => {
  app = await startApp({ screen: process.env.SCREEN === 'pad' ? 'pad' : 'phone' })
  const { page } = app
  await tap('Agree and continue')
  await tap('New project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await tap('TK2')
  await page.waitForURL(/#\/editor/)
})

afterAll(() => app?.close())

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first()
const tap = (name: string) => button(name).tap()

type Place = readonly [x: number, y: number]

/** Millimetres of the canvas as a place on the screen. */
const placeAt = ([x, y]: Place) =>
  app.page.evaluate(
    (point) => {
      const { view, viewport } = dCanvasManager.pages.canvas!
      const { left, top } = view.getBoundingClientRect()
      // The viewport counts from the corner of the canvas, a touch from the corner of the window,
      // so the offset of the canvas is added.
      const at = viewport.toGlobal(point)
      return { x: left + at.x, y: top + at.y }
    },
    { x, y },
  )

/** A finger's way in steps, as a screen reports it. */
async function drag(from: Place, to: Place) {
  const touch = await openTouch(app.page)
  const begin = await placeAt(from)
  const end = await placeAt(to)
  await touch('touchStart', begin)
  // Shares of the way: from 100 to 300 the finger is reported at 104, 160, 220 and 300.
  for (const share of [0.02, 0.3, 0.6, 1]) {
    const x = begin.x + (end.x - begin.x) * share
    const y = begin.y + (end.y - begin.y) * share
    await touch('touchMove', { x, y })
  }
  await touch('touchEnd')
}
const touch = async (...at: Place) => {
  const { x, y } = await placeAt(at)
  await app.page.touchscreen.tap(x, y)
}

/** It lies alone on the page, and is not selected. */
async function drawAlone(shape: Parameters<typeof drawShapes>[1]) {
  await app.page.evaluate(() => {
    const { elements, page } = dCanvasManager.pages.canvas!
    if (elements.find().length) page.remove('all')
  })
  // The place comes before the shape's own values, so a shape that names x or y keeps them.
  await drawShapes(app.page, { x: 100, y: 100, ...shape })
  await app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.clear())
}

/** Type, place and size of each element as it is burnt. */
const boxes = () =>
  app.page.evaluate(() => {
    const { viewport, elements } = dCanvasManager.pages.canvas!
    return elements.find().map((element) => {
      const { x, y, width, height } = viewport.boundsInWorld([element])
      return { type: element.type, x, y, width, height }
    })
  })
/** To 5 mm: fingers are no tools of precision. */
const elements = async () =>
  (await boxes()).map(({ type, ...box }) =>
    [type, ...Object.values(box).map((size) => 5 * Math.round(size / 5))].join(' '),
  )

test('a point of a line is dragged, and a side cut away', async () => {
  await drawAlone({ type: 'PATH', dPath: 'M0 0H100V100H0Z' })
  await touch(150, 100)
  await tap('Edit points')
  await drag([200, 200], [250, 250])
  await tap('Scissors')
  await touch(150, 100)
  await tap('Done')
  // The square reached from 100 to 200. Its lower right corner now lies at 250, hence 150 each
  // way. Cutting away the upper side leaves the corners, and with them the bounds.
  await expect.poll(elements).toEqual(['PATH 100 100 150 150'])
  await tap('Edit points')
  await touch(150, 100)
  // The locator is looked up anew at each wait, so it serves twice: after Undo and Redo, and after
  // the change to the pen.
  const restingScissors = app.page.getByRole('button', { name: 'Scissors', pressed: false })
  await tap('Scissors')
  await tap('Undo')
  await tap('Redo')
  await restingScissors.waitFor()
  await tap('Scissors')
  await tap('Pen')
  await restingScissors.waitFor()
  await tap('Done')
  await expect.poll(elements).toEqual(['PATH 100 100 150 150'])
})

test('a hole is duplicated and deleted, and the shape stays one', async () => {
  await drawAlone({ type: 'PATH', dPath: 'M0 0H100V100H0Z M30 30H60V60H30Z' })
  await touch(100, 150)
  await tap('Edit parts')
  // The hole begins 30 from the corner of the shape at 100, so this touches its left side.
  await touch(130, 150)
  await tap('Duplicate')
  await tap('Delete')
  await drag([130, 150], [230, 150])
  await tap('Done')
  // One hole is left after copying and deleting. Moved by 100 it reaches from 230 to 260, which
  // widens the shape to 260 - 100 = 160; a second element would add another entry.
  await expect.poll(elements).toEqual(['PATH 100 100 160 100'])
})

test('a photo is cut to a shape, which is moved, edited again and released', async () => {
  // The picture is drawn in the page and returned as a data URL, since a canvas element cannot be
  // handed to the test.
  const photo = await app.page.evaluate(() => {
    const picture = Object.assign(document.createElement('canvas'), { width: 200, height: 100 })
    picture.getContext('2d')!.fillRect(0, 0, 200, 100)
    return picture.toDataURL()
  })
  await drawAlone({ type: 'BITMAP', base64: photo, width: 200, height: 100 })
  await tap('Shapes')
  await app.page.locator('.shapes-popup button img').first().tap()
  await button('Close').tap()
  // Begins on empty canvas and passes around photo and shape, so that both are selected for the
  // cut.
  await drag([20, 20], [390, 390])
  // It comes into the middle of what the screen shows.
  const [, shape] = await boxes()
  const start = [shape.x + shape.width / 2, shape.y + shape.height / 2] as const
  // To the middle line of the photo, where it snaps in.
  const end = [start[0] - 50, 150] as const
  await tap('Cut to shape')
  await drag(start, end)
  await tap('Done')
  // A precision of -1 allows a difference below 5.
  const near = (place: number) => expect.closeTo(place, -1)
  await expect
    .poll(boxes)
    .toEqual([{ type: 'BITMAP', x: near(shape.x - 50), y: near(130), width: near(40), height: near(40) }])
  const cut = await elements()
  await tap('Edit mask')
  // Out of the editing, back into the one before, and to where the shape had been.
  for (const now of [cut, cut, expect.not.arrayContaining(cut)]) {
    await tap('Undo')
    await expect.poll(elements).toEqual(now)
  }
  // Brings back the move that the last Undo took away, so the mask is at its end place once more.
  await tap('Redo')
  await tap('Done')
  await tap('Release mask')
  // Released, the photo has its full size again and the shape is an element of its own. Where that
  // lies depends on the screen, so only its size is compared.
  await expect.poll(elements).toEqual(['BITMAP 100 100 200 100', expect.stringMatching('^RECT .* 40 40')])
  await tap('Undo')
  await touch(...end)
  await tap('Edit mask')
  // The first touch selected the masked photo; this one, within the editing, picks the mask.
  await touch(...end)
  await tap('Delete')
  // Without a mask there is nothing left to edit: the editing ends by itself, and the photo is
  // whole again.
  await button('Done').waitFor({ state: 'hidden' })
  await expect.poll(() => button('Edit mask').count()).toBe(0)
  await expect.poll(elements).toEqual(['BITMAP 100 100 200 100'])
  expect(app.errors).toEqual([])
})
