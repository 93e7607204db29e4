/*
 * Marks four shapes with the head of a BZ1 and follows them from the marking dialog to the canvas
 * and into the page's data. beginMarking opens the dialog, and the press calls then move the head
 * to the points of SHAPES. The test is one long road: snapping, viewing, deleting and taking over
 * build on the marks left by the steps before, so their order matters. Throughout, lastState
 * checks that the machine turns to marking and back to rest along with the dialog.
 */
import { expect, test } from 'vitest'
import { openElsewhere, stateOf } from './harness'
import { machineRoad } from './machine-road'

const road = machineRoad('BZ1')
const { screen, tap, press, shot } = road

/** Millimetres of the bed. */
const SHAPES = {
  Rectangle: [
    [60, 60],
    [160, 130],
  ],
  Circle: [
    [300, 60],
    [330, 90],
    [300, 120],
  ],
  Polygon: [
    [80, 200],
    [160, 180],
    [190, 250],
    [110, 290],
  ],
  Line: [
    [250, 320],
    [380, 200],
  ],
}

/**
 * Runs inside the page and needs a connected machine: before openEditor there is none, and the
 * evaluation would throw.
 */
const marks = () =>
  road.app.page.evaluate(() => {
    const { page } = DE.deviceManager.machine!.app.editor
    return page.customData!.markedShapes as { type: string; points: { x: number; y: number }[] }[]
  })

async function drag(...places: [from: number[], to: number[]]) {
  const { page } = road.app
  // The mouse counts from the corner of the window, whereas toGlobal counts from that of the
  // canvas, hence the added left and top. The callback runs in the browser and sees nothing of
  // this module, so the places go in as an argument.
  const [from, to] = await page.evaluate((points) => {
    const { viewport, app } = dCanvasManager.pages.canvas!
    const { x: left, y: top } = app.canvas.getBoundingClientRect()
    return points.map(([x, y]) => viewport.toGlobal({ x, y })).map(({ x, y }) => ({ x: x + left, y: y + top }))
  }, places)
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // One pixel first, then five steps: the page gets a row of move events with the button down
  // instead of a single jump.
  await page.mouse.move(from.x + 1, from.y)
  await page.mouse.move(to.x, to.y, { steps: 5 })
  await page.mouse.up()
}

async function beginMarking() {
  const { page } = road.app
  const dialog = page.locator('.marking')
  await tap('Mark area')
  await shot('sheet')
  await page.locator('.action-sheet').getByRole('button', { name: 'Mark area' }).tap()
  if (screen === 'phone') {
    await shot('tip')
    await dialog.getByRole('button', { name: 'Choose a shape' }).tap()
  }
  await dialog.getByRole('radio', { name: 'Rectangle' }).tap()
  await shot('choice')
  await dialog.getByRole('button', { name: 'Mark area' }).tap()
}

/** What the machine has turned to last; 5 is marking, 3 rest. */
const lastState = () =>
  expect.poll(async () => {
    const { words } = await stateOf(road.app.machines[0])
    // find takes the first match, so this relies on the newest word standing first.
    return words.find((word: string) => word.startsWith('M222'))
  })

test('shapes that are marked with the machine lie on the canvas', async () => {
  const { page } = road.app
  const dialog = page.locator('.marking')
  await road.openEditor()
  await shot('editor')
  await beginMarking()
  await lastState().toBe('M222 S5')
  await shot('empty')

  for (const [name, points] of Object.entries(SHAPES)) {
    // beginMarking has chosen the rectangle already.
    if (name !== 'Rectangle') {
      await dialog.getByRole('combobox').tap()
      await page.getByRole('option', { name }).tap()
    }
    for (const [index, [x, y]] of points.entries()) {
      await press({ action: 'move', x, y })
      // Point number index has to appear before the head moves on; otherwise two moves could run
      // into one.
      await dialog.locator('.is-marked').nth(index).waitFor()
    }
    await shot(`marking-${name}`)
    await dialog.getByRole('button', { name: 'End this shape' }).tap()
  }
  await shot('marked')
  await dialog.getByRole('button', { name: 'Done' }).tap()
  await dialog.waitFor({ state: 'detached' })
  await lastState().toBe('M222 S3')
  await shot('canvas')

  // Its left edge comes near the right one of the rectangle.
  await road.draw([200, 335, 24, 24])
  // The square spans 200 to 224 mm, so 212 and 347 are its middle. Moved 40 mm to the left, its
  // edge comes to about 160, where the marked rectangle ends.
  await drag([212, 347], [172, 347])
  const [, corner] = (await marks())[0].points
  expect(corner).toEqual({ x: expect.closeTo(160, 0), y: expect.closeTo(130, 0) })
  // The corner may be up to half a millimetre off 160, but the edge has to meet it to within
  // 0.0005 mm, which pixel-wise dragging alone would hardly reach.
  expect(await page.evaluate(() => dCanvasManager.pages.canvas!.elements.find()[0].x)).toBeCloseTo(corner.x, 3)
  await shot('snapped')

  await tap('Mark area')
  await page.locator('.action-sheet').getByRole('button', { name: 'View marked area' }).tap()
  await dialog.getByRole('button', { name: 'Circle' }).tap()
  await dialog.getByRole('button', { name: 'Delete' }).tap()
  await shot('without-circle')
  await dialog.getByRole('button', { name: 'Done' }).tap()
  await dialog.waitFor({ state: 'detached' })
  expect((await marks()).map(({ type }) => type)).toEqual(['RECT', 'POLYGON', 'LINE'])

  await tap('Mark area')
  await page.locator('.action-sheet').getByRole('button', { name: 'View marked area' }).tap()
  await lastState().toBe('M222 S5')
  // This time the machine ends the marking: the dialog goes without a tap, and the three shapes
  // stay.
  await press({ action: 'drop' })
  await dialog.waitFor({ state: 'detached' })
  await expect.poll(marks).toHaveLength(3)

  await tap('Mark area')
  await page.locator('.action-sheet').getByRole('button', { name: 'Delete marked area' }).tap()
  await expect.poll(marks).toEqual([])

  // Whoever goes on in another browser finds the machine free.
  await beginMarking()
  await lastState().toBe('M222 S5')
  await openElsewhere(road.app)
  await lastState().toBe('M222 S3')
  expect(road.app.errors).toEqual([])
})
