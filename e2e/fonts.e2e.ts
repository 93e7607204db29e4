import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app?.close())

test('the fonts that come with the application are listed, read and shown', async () => {
  await app.page.waitForFunction('globalThis.DE?.appFontManager')
  const found = await app.page.evaluate(async () => {
    const fonts = (globalThis as any).DE.appFontManager
    await fonts.getGroupedFontList()
    const { buildIn } = fonts.fontList('en-US')
    const style = { fontFamily: 'Lobster', fontSubfamily: 'Regular', fontSource: 'build-in' }
    await fonts.preloadTextGlyphs({ text: 'a中', style })
    const { glyphData } = fonts.fontManager.getTextGlyphsSync({ ...style, text: 'a中' })
    const [shown] = await document.fonts.load('20px Lobster-Regular')
    return {
      labels: buildIn.children.map(({ label }: { label: string }) => label),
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
