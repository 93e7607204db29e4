import sharp from 'sharp'
import { afterEach, expect, test } from 'vitest'
import type { Display } from '@/canvas/scene/display/display'
import type { BitmapDisplay } from '@/canvas/scene/display/bitmap'
import { placeOf, pressBack, startApp, type App } from './harness'

let app: App
afterEach(() => app?.close())

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first()
const tap = (name: string | RegExp) => button(name).tap()
const back = () => app.page.locator('.editor-panel__title button').tap()
const steps = () => app.page.evaluate(() => dCanvasManager.pages.canvas!.history.stack.undoStack.length)

async function openEditor(screen: 'phone' | 'pad', hasGraphicsCard = false) {
  app = await startApp({ screen, hasGraphicsCard })
  await tap('Agree and continue')
  await tap('New project')
  await app.page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await tap('TK2')
  await app.page.waitForURL(/#\/editor/)
}

async function insertPicture(drawing: string) {
  const buffer = await sharp(Buffer.from(drawing)).png().toBuffer()
  await tap('Image')
  const chooser = app.page.waitForEvent('filechooser')
  await tap(/^File/)
  await (await chooser).setFiles({ name: 'picture.png', mimeType: 'image/png', buffer })
  await expect.poll(() => app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.displays.length)).toBe(1)
}

/** Pulls a slider's thumb aside, and looks at something before the finger leaves it. */
async function pull(thumb: number, way: number, look?: () => Promise<void>) {
  const { mouse } = app.page
  const { x: left, y: top } = (await placeOf(app.page.getByRole('slider').nth(thumb))).middle
  await mouse.move(left, top)
  await mouse.down()
  await mouse.move(left + way, top, { steps: 5 })
  await look?.()
  await mouse.up()
}

test('a photo is adjusted and filtered as it is looked at, burnt as it is shown, and taken back', async () => {
  await openEditor('phone')
  await insertPicture(`<svg xmlns="http://www.w3.org/2000/svg" width="80" height="60">
    <path d="M0 0h40v60H0z" fill="#fa0"/><path d="M40 0h40v60H40z" fill="#036"/></svg>`)
  /** Red, green and blue in the middle of both halves, as the job gets them. */
  const burnt = () =>
    app.page.evaluate(async () => {
      const [{ imgData, oWidth, oHeight }] = await dCanvasManager.getCanvasData({ clearSelected: false })
      const at = (share: number) => 4 * (Math.floor(oHeight! / 2) * oWidth! + Math.floor(share * oWidth!))
      return [0.25, 0.75].map((share) => [...imgData!.slice(at(share), at(share) + 3)])
    })
  const same = (level: number) => [level, level, level]
  const colors = [
    [255, 170, 0],
    [0, 51, 102],
  ]
  await expect.poll(burnt).toEqual(colors)

  await tap('Filter')
  const filter = (name: string) => app.page.getByRole('radio', { name })
  await filter('Black and white').tap()
  await expect.poll(burnt).toEqual([same(255), same(0)])
  await filter('Emboss').tap()
  await expect.poll(burnt).toEqual([same(128), same(128)])
  await filter('Original').tap()
  await expect.poll(burnt).toEqual(colors)
  await back()

  await tap('Adjust')
  const before = await steps()
  const grey = () =>
    app.page.evaluate(() => (dCanvasManager.pages.canvas!.selection.displays[0] as BitmapDisplay).grayValue)
  await pull(1, 60, async () => {
    await expect.poll(async () => (await grey())[0]).toBeGreaterThan(30)
    expect(await steps()).toBe(before)
  })
  await expect.poll(steps).toBe(before + 1)
  const [left, right] = await burnt()
  expect(left).toEqual(same(left[0]))
  expect(right).toEqual(same(0))
  await app.page.getByRole('switch', { name: 'Invert colors' }).tap()
  await expect.poll(burnt).toEqual([same(255 - left[0]), same(255)])
  await tap('Undo')
  await tap('Undo')
  await expect.poll(burnt).toEqual(colors)
  expect(app.errors).toEqual([])
})

test('of a photo that was cut off on its way what came is burnt, and nothing in place of the rest', async () => {
  await openEditor('phone', true)
  const whole = sharp({ create: { width: 400, height: 300, channels: 3, background: '#fa0' } })
  /** Answers how many things came onto the page. */
  const insertHalf = async (format: 'png' | 'jpeg' | 'webp') => {
    const bytes = await whole.toFormat(format, { compressionLevel: 0 }).toBuffer()
    const half = [...bytes.subarray(0, bytes.length / 2)]
    return app.page.evaluate(
      async ([half, name]) => (await dCanvasManager.insert.file(new File([Uint8Array.from(half)], name))).length,
      [half, `half.${format}`] as const,
    )
  }
  expect(await insertHalf('png')).toBe(1)
  const opacities = await app.page.evaluate(async () => {
    const [{ imgData, oWidth, oHeight }] = await dCanvasManager.getCanvasData({ clearSelected: false })
    return [0.1, 0.9].map((share) => imgData![4 * Math.floor(share * oHeight!) * oWidth! + 3])
  })
  expect(opacities).toEqual([255, 0])
  expect(await insertHalf('jpeg')).toBe(1)
  // Browsers show nothing of such a file before all of it is there.
  expect(await insertHalf('webp')).toBe(0)
  await app.page.getByText("Couldn't insert this file.").first().waitFor()
})

test('an outline is tried, follows what it surrounds, and is dropped or kept', async () => {
  await openEditor('pad')
  /** How far the previewed line lies outside of the selection on its four sides. */
  const distances = () =>
    app.page.evaluate(() => {
      const { viewport, transformer } = dCanvasManager.pages.canvas!
      const [line] = viewport.tempLayer.children
      if (!line) return []
      const inner = transformer.worldGroupBounds.getRectangle()
      const outer = viewport.boundsInWorld([line as Display])
      const left = inner.x - outer.x
      const top = inner.y - outer.y
      return [left, top, outer.width - inner.width - left, outer.height - inner.height - top]
    })
  const around = (distance: number) => Array(4).fill(expect.closeTo(distance, 0.5))
  const types = () => app.page.evaluate(() => dCanvasManager.pages.canvas!.page.toJSON('all').map(({ type }) => type))

  // Its corners are transparent.
  await insertPicture(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300">
    <circle cx="150" cy="150" r="150" fill="#777"/></svg>`)
  await tap('Outline')
  await expect.poll(distances).toEqual(around(2))
  const corners = await app.page.evaluate(() => {
    const [line] = dCanvasManager.pages.canvas!.viewport.tempLayer.children
    return line.toPathData().getContours()[0].length / 2
  })
  expect(corners).toBeGreaterThan(20)
  await tap('Cancel')
  await expect.poll(distances).toEqual([])
  await expect.poll(types).toEqual(['BITMAP'])

  await app.page.evaluate(() => dCanvasManager.pages.canvas!.page.remove('all'))
  await tap('Shapes')
  await app.page.locator('.shapes-popup__panel button').nth(6).tap()
  await expect.poll(() => app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.displays.length)).toBe(1)
  await tap('Close')
  await tap('Outline')
  await expect.poll(distances).toEqual(around(2))
  const before = await steps()
  await app.page.evaluate(() => {
    const { transformer, viewport } = dCanvasManager.pages.canvas!
    transformer.translateGroup({ x: 30 * viewport.scaled, y: 20 * viewport.scaled })
    transformer.commitGroup()
  })
  await expect.poll(distances).toEqual(around(2))
  await tap('Confirm')
  await expect.poll(steps).toBe(before + 2)
  await expect.poll(types).toHaveLength(2)
  expect(
    await app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.displays.map(({ type }) => type)),
  ).toEqual(['PATH'])
  expect(await app.page.evaluate(() => dCanvasManager.shapes.outline())).toMatch(/^M[^M]+$/)
  const job = await app.page.evaluate(async () => (await dCanvasManager.getCanvasData()).map(({ path }) => typeof path))
  expect(job).toEqual(['string', 'string'])
  await tap('Undo')
  await expect.poll(types).toHaveLength(1)
  expect(app.errors).toEqual([])
})

test('a picture is traced into paths that lie where they were, and taken back', async () => {
  await openEditor('phone')
  await insertPicture(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="#fff"/>
    <circle cx="120" cy="150" r="80" fill="#000"/><rect x="240" y="90" width="120" height="120" fill="#fc6"/></svg>`)
  const before = await steps()
  const picture = await app.page.evaluate(() => {
    const { x, y, width } = dCanvasManager.pages.canvas!.transformer.worldGroupBounds.getRectangle()
    return [x, y, width]
  })
  await tap('Trace image')
  await expect.poll(() => button('Confirm').isEnabled()).toBe(true)
  await tap('Confirm')
  await expect.poll(steps).toBe(before + 1)
  const [left, top, width, height] = await app.page.evaluate(() => {
    const { x, y, width, height } = dCanvasManager.pages.canvas!.transformer.worldGroupBounds.getRectangle()
    return [x, y, width, height]
  })
  const unit = picture[2] / 400
  const expected = [picture[0] + 40 * unit, picture[1] + 70 * unit, 320 * unit, 160 * unit]
  expect([left, top, width, height]).toEqual(expected.map((value) => expect.closeTo(value, 0)))
  // What is light is not burnt all over.
  expect(await app.page.evaluate(() => dCanvasManager.selection.records.map(({ isFill }) => isFill))).toEqual([
    true,
    false,
  ])
  await tap('Undo')
  expect(
    await app.page.evaluate(() => dCanvasManager.pages.canvas!.page.toJSON('all').map(({ type }) => type)),
  ).toEqual(['BITMAP'])
  expect(app.errors).toEqual([])
})

test('a turned picture loses its background and a side, and comes back', async () => {
  await openEditor('phone')
  await insertPicture(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><rect width="400" height="300" fill="#9cf"/>
    <rect x="100" y="100" width="200" height="50" fill="#c30"/></svg>`)
  await app.page.evaluate(() => {
    dCanvasManager.shownPages.updateSelected({ angle: 90 })
    dCanvasManager.pages.canvas!.transformer.commit()
  })
  const box = () =>
    app.page.evaluate(() => {
      const { x, y, width, height } = dCanvasManager.pages.canvas!.transformer.worldGroupBounds.getRectangle()
      return [x, y, width, height]
    })
  const [left, top, width] = await box()
  const before = await steps()

  await tap('Edit image')
  await expect.poll(() => button('Confirm').isEnabled()).toBe(true)
  const area = app.page.locator('.image-editor__area')
  const { width: room, height: depth } = await placeOf(area)
  await area.tap({ position: { x: room / 2 - 80, y: depth / 2 } })
  const undo = app.page.locator('.image-editor').getByRole('button', { name: 'Undo' })
  await expect.poll(() => undo.isEnabled()).toBe(true)
  await pressBack(app.page)
  await tap('Continue editing')
  await app.page.getByRole('tab', { name: 'Crop' }).tap()
  // The lower half of what is left.
  const grip = app.page.locator('.crop-frame > i').nth(3)
  const { x, y } = await placeOf(grip)
  const { height: frame } = await placeOf(app.page.locator('.crop-frame'))
  const { mouse } = app.page
  await mouse.move(x + 16, y + 16)
  await mouse.down()
  await mouse.move(x + 16, y + 16 + frame / 2, { steps: 4 })
  await mouse.up()
  // The phone is turned on its side; the frame stays around its part.
  const upright = app.page.viewportSize()!
  await app.page.setViewportSize({ width: upright.height, height: upright.width })
  await tap('Confirm')

  await expect.poll(steps).toBe(before + 1)
  const unit = width / 300
  await expect.poll(box).toEqual([left, top, 50 * unit, 100 * unit].map((value) => expect.closeTo(value, 0)))
  await app.page.locator('.image-editor').waitFor({ state: 'detached' })
  await tap('Undo')
  await app.page.evaluate(() => dCanvasManager.pages.canvas!.selection.selectAll())
  await expect.poll(box).toEqual([left, top, width, 400 * unit].map((value) => expect.closeTo(value, 0)))
  expect(app.errors).toEqual([])
})
