/*
 * Plays one user's way through the app, once on a phone and once on a pad: connect a machine,
 * insert two squares, set their parameters and start the job. Each step builds on the values left
 * by the one before, and the manifest of the job is compared at the end. The functions above the
 * test are passed to page.evaluate, so they can use only their argument and the globals of the
 * page.
 */
import { expect, onTestFinished, test } from 'vitest'
import { placeOf, startApp } from './harness'

/**
 * The view box and the size agree, so one unit is one millimetre and the outline is 28 mm wide.
 */
const SQUARE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 30" width="30mm" height="30mm">
  <path d="M1 1h28v28h-28z" fill="none" stroke="black"/></svg>`

/** Runs in the page, as do the functions below. */
const insert = async (svg: string) => {
  const file = new File([svg], 'square.svg', { type: 'image/svg+xml' })
  const [{ id }] = await dCanvasManager.insert.file(file)
  // Only values that can be serialised come back from the page, so the test keeps the id and not
  // the element.
  return id as string
}
const select = (ids: string[]) => dCanvasManager.pages.canvas?.selection.setIds(ids)
/** What the machine is going to do with each element. */
const jobValues = async () => {
  const { fileHelper } = DeApi
  const { elements } = (await fileHelper.readJSON('task/originalData/manifest.json')) ?? {}
  // The manifest counts power in tenths of a percent and speed per minute: 610 and 2640 become the
  // 61 and 44 that the panel shows. Without a manifest the result is undefined.
  return elements?.map(({ power, speed, repeat }: any) => [power / 10, speed / 60, repeat])
}

test.each(['phone', 'pad'] as const)(
  'a %s sets material, power, speed and passes of one and of several elements, and the job has them',
  async (screen) => {
    const app = await startApp({ machines: ['TK2'], screen })
    // Registered right after the start, so the app is closed even when a later step fails.
    onTestFinished(app.close)
    const { page } = app
    const isPhone = screen === 'phone'
    const tap = (name: string | RegExp) => page.getByRole('button', { name }).first().tap()
    const summary = page.locator('.element-container__summary')
    const shownValues = () => summary.locator('dd').allInnerTexts()
    const type = async (field: string, text: string) => {
      // The button's name goes on with its value, as in "Power Mixed", so only its beginning is
      // matched.
      await tap(new RegExp(`^${field}`))
      // Selecting everything first makes the typed text replace the old value instead of joining
      // it.
      await page.getByRole('dialog').getByRole('textbox').last().press('ControlOrMeta+a')
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
    }
    // On the phone the panel is a modal with a Close button, while on the pad the Parameters
    // button itself is tapped again.
    const closePanel = () =>
      isPhone ? page.locator('.common-modal:visible').getByRole('button', { name: 'Close' }).tap() : tap(/^Parameters$/)

    await tap('Agree and continue')
    await page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
    await tap('Connect machine')
    await page.getByRole('dialog').getByRole('button', { name: 'TK2' }).tap()
    await tap('Done')
    await tap('New project')
    await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
    await page.waitForURL(/#\/editor/)
    // The address can change before the canvas exists, and the inserts need the canvas.
    await page.waitForFunction(() => dCanvasManager.pages.canvas)

    // Nobody burns by accident what has not been set up: the question leads to the parameters.
    const first = await page.evaluate(insert, SQUARE)
    const second = await page.evaluate(insert, SQUARE)
    // A locator searches only when it is used, so it can be made before the dialog opens and serve
    // again at the end. The modal sets it apart from the other Process button.
    const process = page.locator('.common-modal:visible').getByRole('button', { name: 'Process' })
    await tap('Process')
    await process.tap()
    await tap('Set parameters')
    await summary.getByText('Not set yet').waitFor()

    await tap(/^Settings$/)
    await tap(/^Material/)
    await tap(/^Basswood plywood/)
    await tap('Confirm')
    await page.getByRole('button', { name: 'Material Basswood plywood' }).waitFor()
    if (isPhone) await closePanel()
    await page.evaluate(select, [second])
    // These values come with the material. The first element has them too, and still shows its 32
    // % and single pass further down.
    await expect.poll(shownValues).toEqual(['32 %', '50 mm/s', '1'])

    // One element by hand.
    await summary.tap()
    await type('Power', '61')
    await type('Passes', '3')
    await closePanel()
    await expect.poll(shownValues).toEqual(['61 %', '50 mm/s', '3'])

    // Both together: what differs is told, and what is changed holds for both.
    await page.evaluate(select, [first, second])
    // Power is 32 and 61 and passes are 1 and 3 by now, while the speed is still 50 for both.
    await summary.getByText('Mixed').waitFor()
    await summary.tap()
    await page.getByRole('button', { name: 'Power Mixed' }).waitFor()
    await type('Speed', '44')
    await closePanel()

    // The other one as a sample was burnt.
    await page.evaluate(select, [first])
    // Only the speed typed for both has reached this element; the power and passes set by hand
    // belong to the second.
    await expect.poll(shownValues).toEqual(['32 %', '44 mm/s', '1'])
    await summary.tap()
    if (!isPhone) await tap('Test array')
    // One sample sets power and speed together and leaves the single pass as it was.
    await tap('Power 26 %, Speed 68 mm/s')
    await page.getByText('Power 26 % · Speed 68 mm/s').first().waitFor()
    if (!isPhone) {
      const close = page.getByRole('dialog').getByRole('button', { name: 'Close' })
      await close.tap()
      // The small card opens the large one wherever it is tapped, also on the chosen sample.
      const { middle } = await placeOf(page.locator('.parameter-panel .matrix-picker__sample--active'))
      // Touches the point and not the element, because a locator's tap waits until the element
      // itself would receive it.
      await page.touchscreen.tap(middle.x, middle.y)
      await close.tap()
    }
    await closePanel()

    await tap('Process')
    await process.tap()
    await page.waitForURL(/#\/process/)
    // The manifest may come after the page has changed, so it is read again until it lists both
    // elements.
    await expect.poll(() => page.evaluate(jobValues), { timeout: 10_000 }).toHaveLength(2)
    // Sorting makes the order of the elements irrelevant; rows are compared as text, so the one
    // beginning with 26 comes first.
    expect((await page.evaluate(jobValues)).sort()).toEqual([
      [26, 68, 1],
      [61, 44, 3],
    ])
    expect(app.errors).toEqual([])
  },
)
