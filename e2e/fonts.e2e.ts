import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app?.close())

test('the fonts that come with the application are listed, read and shown', async () => {
  await app.page.waitForFunction(() => globalThis.DE?.appFontManager)
  const found = await app.page.evaluate(async () => {
    const fonts = DE.appFontManager
    await fonts.getGroupedFontList()
    const { buildIn } = fonts.fontList('en-US')
    const style = { fontFamily: 'Lobster', fontSubfamily: 'Regular', fontSource: 'build-in' } as const
    await fonts.preloadTextGlyphs({ text: 'a中', style })
    const { glyphData } = fonts.fontManager.getTextGlyphsSync({ ...style, text: 'a中' })
    const [shown] = await document.fonts.load('20px Lobster-Regular')
    return {
      labels: buildIn!.children.map(({ label }) => label),
      characters: Object.keys(glyphData),
      shown: shown?.status,
    }
  })
  expect(found.labels).toContain('Lato')
  expect(found.labels.length).toBeGreaterThan(15)
  expect(found.characters).toEqual(['a', '中'])
  expect(found.shown).toBe('loaded')
  expect(app.errors).toEqual([])
})

test('a drawing whose font is missing comes with another one, and a notice says so', async () => {
  const { page } = app
  const tap = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().tap()
  await tap('Agree and continue')
  await tap('New project')
  await page.locator('.action-sheet').getByRole('button', { name: 'New project' }).tap()
  await tap('TK2')
  await page.waitForURL(/#\/editor/)
  await tap('Image')
  const chooser = page.waitForEvent('filechooser')
  await tap(/^File/)
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg"><text y="9" font-family="No Such Font">Hi</text></svg>'
  await (await chooser).setFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(drawing) })
  await page.getByText('Typeface not supported').waitFor()
  await tap('Confirm')
  const font = () => page.evaluate(() => dCanvasManager.selection.records[0]?.style?.fontFamily)
  await expect.poll(font).toBe('Lato')
  expect(app.errors).toEqual([])
})
