import sharp from 'sharp'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { placeOf, type App } from './harness'
import { openPreview } from './preview-page'

/** Two lines, 100 mm long and 40 mm apart, the second at half power; the head returns between them. */
const PROGRAM = 'G0 X10 Y10\nG1 X110 S1000\nG0 X10 Y50\nG1 X110 S500'
const LENGTH = 100 + Math.hypot(100, 40) + 100

let app: App
beforeAll(async () => {
  app = await openPreview({ 'gcode.txt': PROGRAM })
  await app.page.getByRole('button', { name: 'Show all' }).waitFor()
})
afterAll(() => app?.close())

const tap = (name: string) => app.page.getByRole('button', { name, exact: true }).tap()
const position = () => app.page.getByRole('slider').getAttribute('aria-valuenow').then(Number)

/** How much black and red was drawn in the upper and in the lower half. */
async function inks() {
  const picture = await app.page.locator('.surface canvas').screenshot()
  const { data, info } = await sharp(picture).removeAlpha().raw().toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const found = { first: 0, second: 0, travel: 0 }
  // The buttons above the drawing lie in its lowest part.
  for (let pixel = 0; pixel < width * height * 0.75; pixel++) {
    const [red, green] = data.subarray(3 * pixel, 3 * pixel + 2)
    if (red > green + 20) found.travel += (red - green) / 255
    else found[pixel < (width * height) / 2 ? 'first' : 'second'] += (255 - green) / 255
  }
  return found
}

test('the path grows as the head travels, in the colours of its power, without sending anything anew', async () => {
  const { page } = app
  const all = await inks()
  expect(all.first).toBeGreaterThan(300)
  expect(all.second / all.first).toBeLessThan(0.75)
  const uploads = await page.evaluate(() => graphics.uploads)

  // To the middle, where the head is on its way back.
  const { middle } = await placeOf(page.locator('.vrk-slider__bar'))
  await page.touchscreen.tap(middle.x, middle.y)
  await expect.poll(position).toBeCloseTo(LENGTH / 2, 0)
  const half = await inks()
  expect(half.first / all.first).toBeCloseTo(1, 1)
  expect(half.second).toBe(0)
  expect(half.travel).toBeLessThan(all.travel * 0.8)

  await page.getByRole('switch', { name: 'Travel moves' }).tap()
  expect((await inks()).travel).toBeLessThan(half.travel * 0.7)
  await tap('Play')
  await expect.poll(position, { timeout: 20_000 }).toBeCloseTo(LENGTH, 3)
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor()
  expect((await inks()).second / all.second).toBeCloseTo(1, 1)
  expect(await page.evaluate(() => graphics.uploads)).toBe(uploads)
})

test('the tap after the one that closes the note reaches the preview', async () => {
  const { page } = app
  await page.evaluate(() => DE.deviceManager.machine!.app.explainPreview())
  const gotIt = page.getByRole('button', { name: 'Got it', exact: true })
  await placeOf(gotIt)
  const isCovered = await gotIt.evaluate(async (button: HTMLElement) => {
    const frame = () => new Promise(requestAnimationFrame)
    button.click()
    await frame()
    await frame()
    return !document.elementFromPoint(5, innerHeight / 2)!.closest('#app')
  })
  expect(isCovered).toBe(false)
})

test('zooming is counted from where all is seen; leaving gives the drawing context back', async () => {
  const { page } = app
  const { middle } = await placeOf(page.locator('.surface'))
  await page.mouse.move(middle.x, middle.y)
  await page.mouse.wheel(0, -400)
  const ratio = () => page.locator('.tools output').innerText()
  await expect.poll(async () => parseInt(await ratio())).toBeGreaterThan(105)
  await tap('Show all')
  await expect.poll(ratio).toBe('100%')

  await page.evaluate(() => history.back())
  await page.locator('.surface').waitFor({ state: 'detached' })
  const lost = () => page.evaluate(() => [...graphics.contexts].map((context) => context.isContextLost()))
  await expect.poll(lost).toEqual([true])
  expect(app.errors).toEqual([])
})

test('wide lines, colours and pictures lie where the job has them; an even grey has no stripes', async () => {
  // A green line, 10 mm wide and 80 mm long, below a picture of 40 × 20 mm that is red above blue.
  const line = [20, 45, 100, 45, 0, 80, 0, 1001 + 0x00ff00, 0, 1, 3, 10]
  const blue = { create: { width: 40, height: 20, channels: 3 as const, background: '#00f' } }
  const red = { create: { width: 40, height: 10, channels: 3 as const, background: '#f00' } }
  // Below them a photo is burnt, 40 × 20 mm, four lines a millimetre.
  const burnt = Array.from({ length: 80 }, (_, i) => `G0 X20 Y${60 + i / 4}\nG1 X60 S500`)
  const files = {
    'gcode.txt': ['# blockConfig={"power":[0,1000],"density":4,"isVector":false}', ...burnt].join('\n'),
    'points-0': new Uint8Array(new Float32Array(line).buffer),
    'list.json': JSON.stringify({ url: 'file://task/picture.png', x: 10, y: 10 }),
    'picture.png': await sharp(blue)
      .composite([{ input: red, top: 0, left: 0 }])
      .png()
      .toBuffer(),
  }
  const own = await openPreview(files, ['gcode.txt', 'points-0', 'list.json'])
  onTestFinished(own.close)
  await own.page.getByRole('button', { name: 'Show all' }).waitFor()
  const { data, info } = await sharp(await own.page.locator('.surface canvas').screenshot())
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  /** Left, top, right and bottom of a colour, in pixels. */
  const place = (...color: number[]) => {
    const box = [Infinity, Infinity, -Infinity, -Infinity]
    for (let pixel = 0; pixel < info.width * info.height; pixel++) {
      if (color.some((value, channel) => Math.abs(data[3 * pixel + channel] - value) > 8)) continue
      const x = pixel % info.width
      const y = Math.floor(pixel / info.width)
      box.splice(0, 4, Math.min(box[0], x), Math.min(box[1], y), Math.max(box[2], x + 1), Math.max(box[3], y + 1))
    }
    return box
  }
  // The longest thing tells most exactly how large a millimetre is. Wide lines have round ends.
  const [left, top, right, bottom] = place(0, 255, 0)
  // At a soft edge half a pixel is missing.
  const scale = (right - left + 1) / 90
  const middle = [(left + right) / 2, (top + bottom) / 2]
  const inPicture = (point: [x: number, y: number]) =>
    point.map((value, axis) => Math.round((value - [60, 45][axis]) * scale + middle[axis]))
  const inJob = (box: number[]) => box.map((value, index) => (value - middle[index % 2]) / scale + [60, 45][index % 2])
  // A pixel of the picture is a millimetre wide, and its edges are soft.
  const near = (...box: number[]) => box.map((value) => expect.closeTo(value, -0.2))
  expect(inJob([left, top, right, bottom])).toEqual(near(15, 40, 105, 50))
  // The head's ways back are red, too.
  expect(inJob(place(255, 0, 0)).slice(0, 3)).toEqual(near(10, 10, 50))
  expect(inJob(place(0, 0, 255))).toEqual(near(10, 20, 50, 30))
  const greys: number[] = []
  for (let x = 25; x < 55; x += 0.5)
    for (let y = 62; y < 78; y += 0.1) {
      const [column, row] = inPicture([x, y])
      greys.push(data[3 * (row * info.width + column)])
    }
  // Those ways lie over it.
  expect(Math.min(...greys)).toBeGreaterThan(100)
  expect(Math.max(...greys)).toBeLessThan(200)
  expect(own.errors).toEqual([])
})
